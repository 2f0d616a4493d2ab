#include "app/host/game_renderer.h"

#include "enhancements/frame_rate.h"
#include "enhancements/scenes.h"
#include "enhancements/wide_windows.h"
#include "os/library.h"
#include "settings/settings.h"

namespace dravik {

using miravon::renderer::SetupResult;
using Vantor::UserConfiguration;

static Vantor::UserConfiguration create_user_configuration()
{
    using InternalColorFormat = UserConfiguration::InternalColorFormat;
    constexpr InternalColorFormat precisions[] = {InternalColorFormat::Automatic, InternalColorFormat::High,
                                                  InternalColorFormat::Standard};
    using GraphicsAPI = UserConfiguration::GraphicsAPI;
    constexpr GraphicsAPI apis[] = {GraphicsAPI::Automatic, GraphicsAPI::D3D12, GraphicsAPI::Vulkan};
    using AspectRatio = UserConfiguration::AspectRatio;
    constexpr AspectRatio placements[] = {AspectRatio::Original, AspectRatio::Manual, AspectRatio::Expand};

    UserConfiguration user;
    user.developerMode = developer_mode || debug_mode;
    user.graphicsAPI = apis[u32(graphics_api.load())];
    if (const Resolution chosen = resolution; chosen != Resolution::OfWindow) {
        user.resolution = UserConfiguration::Resolution::Manual;
        user.downsampleMultiplier = s32(std::max(downsampling.load(), 1u));
        user.resolutionMultiplier = user.downsampleMultiplier * (chosen == Resolution::Double ? 2 : 1);
    }
    user.extAspectRatio = placements[u32(hud_placement.load())];
    user.extAspectTarget = 16 / 9.0;
    user.aspectRatio = picture_fills_window ? AspectRatio::Expand : AspectRatio::Original;
    user.antialiasing = UserConfiguration::Antialiasing(antialiasing.load());
    user.refreshRate = UserConfiguration::RefreshRate(frame_rate.load());
    user.refreshRateTarget = s32(manual_frame_rate);
    user.internalColorFormat = precisions[u32(precision.load())];
    user.displayBuffering = UserConfiguration::DisplayBuffering::Triple;
    user.validate();
    return user;
}

static SetupResult set_up(Vantor::Application& application)
{
    switch (application.setup()) {
    case rhi::Missing::Nothing: return SetupResult::Success;
    case rhi::Missing::Vulkan: return SetupResult::ApiNotUsable;
    case rhi::Missing::Device: break;
    }
    return SetupResult::NoDevice;
}

GameRenderer::GameRenderer(SDL_Window* window, TexturePacks& texture_packs, Vantor::Overlay* overlay)
    : texture_packs(texture_packs),
      choice(create_user_configuration()),
      inspector(choice.developerMode ? Vantor::createInspector() : nullptr),
      application(window, {guest::memory, guest::memory_size},
                  {.user = choice,
                   .emulator = {.renderToRam = copy_frames_to_ram},
                   .enhancement = {.f3dexForceBranch = true, .textureScaleLod = true}},
                  overlay, frame_dumper.get(), inspector.get()),
      setup_result(set_up(application))
{
    enable_instant_present();
    if (setup_result == SetupResult::Success)
        update_msaa_availability(application.capabilities().habits.hasSamplePositions, application.sampleCounts());
}

u32 GameRenderer::get_chosen_api() const
{
    constexpr u32 vulkan = 2;
    return vulkan;
}

void GameRenderer::send_dl(const miravon::OSTask& task)
{
    if (const auto packs = texture_packs.take_change()) application.setTexturePacks(*packs);
    const auto physical = [](guest::Ptr<void> place) { return place.address & 0x3FFFFFF; };
    application.setSeeThroughSortDepth(see_through_sort_level);
    application.runDisplayList({.text = physical(task.microcode),
                                .data = physical(task.microcode_data),
                                .list = physical(task.data),
                                .notes = take_frame_notes(task.data)});
    set_hud_widening(application.hudWidening());
}

void GameRenderer::send_dummy_workload(guest::Ptr<void> framebuffer)
{
    // The player may still choose it in the launcher.
    application.change([](Vantor::Configuration& changed) { changed.emulator.renderToRam = copy_frames_to_ram; });
    application.clearPicture(miravon::virtual_to_physical(framebuffer.address));
}

void GameRenderer::update_screen(const miravon::VideoRegisters& registers)
{
    if (const UserConfiguration now = create_user_configuration(); now != choice) application.configure(choice = now);

    const u32 rate = application.refreshRate();
    if (std::exchange(told_refresh_rate, rate) != rate && rate) update_refresh_rate_description(s32(rate));

    application.setRetraceRate(get_retrace_rate());
    constexpr u32 address = 0xFFFFFF, width = 0xFFF, line = 0x3FF;
    application.updateScreen({registers.status, registers.origin & address, registers.width & width,
                              registers.interrupt_line & line, registers.current_line & line, registers.burst,
                              registers.vertical_sync & line, registers.horizontal_sync, registers.leap,
                              registers.horizontal_start, registers.vertical_start, registers.vertical_burst, registers.x_scale,
                              registers.y_scale, registers.right, registers.down});
}

}
