#include "app/host/game_renderer.h"

#include "enhancements/frame_rate.h"
#include "enhancements/scenes.h"
#include "enhancements/wide_windows.h"
#include "os/library.h"
#include "settings/settings.h"

namespace dravik {

using miravon::renderer::GraphicsConfig;
using miravon::renderer::SetupResult;
using Vantor::UserConfiguration;

Vantor::UserConfiguration create_user_configuration(const GraphicsConfig& config)
{
    using InternalColorFormat = UserConfiguration::InternalColorFormat;
    constexpr InternalColorFormat precisions[] = {InternalColorFormat::Automatic, InternalColorFormat::High,
                                                  InternalColorFormat::Standard};
    constexpr UserConfiguration::AspectRatio placements[] = {UserConfiguration::AspectRatio::Original,
                                                             UserConfiguration::AspectRatio::Manual,
                                                             UserConfiguration::AspectRatio::Expand};
    enum : u32 { OriginalResolution, DoubleResolution };

    UserConfiguration user;
    user.developerMode = config.developer_mode || debug_mode;
    if (config.res_option <= DoubleResolution) {
        user.resolution = UserConfiguration::Resolution::Manual;
        user.downsampleMultiplier = s32(std::max(config.ds_option, 1u));
        user.resolutionMultiplier = user.downsampleMultiplier * (config.res_option == DoubleResolution ? 2 : 1);
    }
    user.extAspectRatio = placements[std::min<u32>(config.hr_option, 2)];
    user.extAspectTarget = 16 / 9.0;
    user.aspectRatio = UserConfiguration::AspectRatio(config.ar_option);
    user.antialiasing = UserConfiguration::Antialiasing(config.msaa_option);
    user.refreshRate = UserConfiguration::RefreshRate(config.rr_option);
    user.refreshRateTarget = config.rr_manual_value;
    user.internalColorFormat = precisions[std::min<u32>(config.hpfb_option, 2)];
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

static Vantor::Configuration create_configuration()
{
    return {.user = create_user_configuration(miravon::renderer::get_graphics_config()),
            .emulator = {.renderToRam = copy_frames_to_ram},
            .enhancement = {.f3dexForceBranch = true, .textureScaleLod = true}};
}

GameRenderer::GameRenderer(SDL_Window* window, TexturePacks& texture_packs, Vantor::Overlay* overlay)
    : texture_packs(texture_packs),
      inspector(create_configuration().user.developerMode ? Vantor::createInspector() : nullptr),
      application(window, {guest::memory, guest::memory_size}, create_configuration(), overlay, frame_dumper.get(),
                  inspector.get()),
      setup_result(set_up(application))
{
    application.setPresentationMode(Vantor::PresentationMode::PresentEarly);
    if (setup_result == SetupResult::Success)
        update_msaa_availability(application.capabilities().habits.choosesSamplePositions, application.highestAntialiasing());
}

u32 GameRenderer::get_chosen_api() const
{
    constexpr u32 vulkan = 2;
    return vulkan;
}

void GameRenderer::update_config(const GraphicsConfig& config) { application.configure(create_user_configuration(config)); }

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
    application.clearPicture(miravon::virtual_to_physical(framebuffer.address));
}

void GameRenderer::update_screen(const miravon::VideoRegisters& registers)
{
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
