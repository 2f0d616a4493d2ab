#include "app/host/game_renderer.h"

#include "settings/settings.h"
#include "tests/renderer/present/console_screen.h"
#include "tests/system.h"

using namespace dravik;
using namespace std::chrono_literals;

// What others than the console ask of it.
TEST_F(System, ServesWhoDrawsBesideTheGame)
{
    constexpr u32 picture = 0x100000;
    TexturePacks packs;
    resolution = Resolution::Double;
    downsampling = 4;
    GameRenderer renderer(nullptr, packs);
    resolution = Resolution::OfWindow;
    downsampling = 0;
    miravon::renderer::RendererContext& context = renderer;
    ASSERT_EQ(context.get_setup_result(), miravon::renderer::SetupResult::Success);
    EXPECT_EQ(context.get_resolution_scale(), 8);

    const Vantor::VI vi = Vantor::showOnScreen(picture);
    miravon::VideoRegisters registers{};
    registers.status = vi.status;
    registers.origin = vi.origin;
    registers.width = vi.width;
    registers.vertical_sync = vi.vSync;
    registers.horizontal_start = vi.hVideo;
    registers.vertical_start = vi.vVideo;
    registers.x_scale = vi.xScale;
    registers.y_scale = vi.yScale;
    context.update_screen(registers);
    EXPECT_EQ(context.get_resolution_scale(), 1) << "as the player has chosen since";

    const auto count_pictures = [&] {
        const Vantor::PresentStatistics statistics = renderer.get_application().getStatistics();
        return statistics.shown + statistics.leftOut;
    };
    while (count_pictures() < 1) std::this_thread::sleep_for(1ms);
    renderer.get_application().setPresentationMode(Vantor::PresentationMode::Console);
    context.enable_instant_present();
    context.send_dummy_workload(Ptr<void>(memory_start | picture));
    while (count_pictures() < 2) std::this_thread::sleep_for(1ms);
}

TEST_F(System, StartsThoughAnotherSystemsGraphicsApiIsChosen)
{
    TexturePacks packs;
    graphics_api = GraphicsApi::D3D12;
    GameRenderer renderer(nullptr, packs);
    graphics_api = GraphicsApi::Automatic;
    const miravon::renderer::RendererContext& context = renderer;
    EXPECT_EQ(context.get_setup_result(), miravon::renderer::SetupResult::Success);
    renderer.get_application().change([](const Vantor::Configuration& configuration) {
        EXPECT_EQ(configuration.user.graphicsAPI, Vantor::UserConfiguration::GraphicsAPI::D3D12) << "developers see it";
    });
}

TEST_F(System, CopiesFramesAsWasChosenInTheLauncher)
{
    TexturePacks packs;
    GameRenderer renderer(nullptr, packs);
    miravon::renderer::RendererContext& context = renderer;
    copy_frames_to_ram = true;
    context.send_dummy_workload(Ptr<void>(memory_start | 0x100000));
    copy_frames_to_ram = false;
    renderer.get_application().change(
        [](const Vantor::Configuration& configuration) { EXPECT_TRUE(configuration.emulator.renderToRam); });
}
