#include "app/host/pc_host.h"

#include "app/host/game_renderer.h"
#include "app/window.h"
#include "base/log.h"

namespace dravik {

using miravon::HostInput;

std::unique_ptr<miravon::renderer::RendererContext> PcHost::create_render_context()
{
    auto renderer = std::make_unique<GameRenderer>(window, texture_packs, overlay);
    renderer->get_application().setImageWatcher(std::bind_front(&HiresPacks::add, &hires_packs));
    return renderer;
}

bool PcHost::run_task(const miravon::OSTask& task)
{
    if (task.type == miravon::audio_task) sound.mix(task);
    else base::log("Unknown task: %u", task.type);
    return task.type == miravon::audio_task;
}

std::optional<HostInput> PcHost::get_input(s32 port)
{
    clock.start_once();
    const zarninput::PortState real =
        input.has_player(port) || is_scripted(port) ? input.get_n64_input(port) : zarninput::PortState{};
    const ScriptLine* const line = is_scripted(port) ? settings.input.active_line(clock.seconds()) : nullptr;
    const HostInput state =
        line ? HostInput{u16(line->buttons), line->stick_x, line->stick_y} : HostInput{real.buttons, real.x, real.y};

    if (port == 0) ++controller_reads;
    if (settings.diagnostics.probes && std::exchange(told_buttons[port], state.buttons) != state.buttons)
        base::log("[input] p%d buttons %04X", port + 1, state.buttons);
    return state;
}

bool PcHost::is_rewind_held() const
{
    constexpr u32 scripted_rewind = 0x10000;
    const ScriptLine* const line = settings.input.active_line(clock.seconds());
    return (line && line->buttons & scripted_rewind) || input.is_game_input_pressed(0, zarninput::GameInput::REWIND);
}

miravon::ConnectedDeviceInfo PcHost::get_connected_device_info(s32)
{
    return {miravon::ConnectedDevice::Controller, miravon::ConnectedPak::RumblePak};
}

void PcHost::set_rumble(s32 port, bool on)
{
    if (on && !std::exchange(told_rumble[port], true)) base::log("[rumble] first motor start on port %d", port + 1);
    input.set_rumble(port, on);
}

}
