#include "app/pc_host.h"

#include "app/game_renderer.h"
#include "app/stand_ins.h"
#include "app/window.h"

namespace dravik {

using miravon::HostInput;

std::unique_ptr<miravon::renderer::RendererContext> PcHost::create_render_context()
{
    return std::make_unique<GameRenderer>(window);
}

miravon::Microcode* PcHost::get_rsp_microcode(const miravon::OSTask& task)
{
    constexpr u32 audio_task = 2;
    if (task.type == audio_task) return leave_silent;
    std::fprintf(stderr, "Unknown task: %u\n", task.type);
    return nullptr;
}

std::optional<HostInput> PcHost::get_input(s32 port)
{
    clock.start_once();
    HostInput input = controllers.read(port);
    const ScriptLine* const line = is_scripted(port) ? settings.input.active_line(clock.seconds()) : nullptr;
    if (line) input = {u16(line->buttons), line->stick_x, line->stick_y};

    if (settings.probes && std::exchange(told_buttons[port], input.buttons) != input.buttons)
        std::fprintf(stderr, "[input] p%d buttons %04X\n", port + 1, input.buttons);
    return input;
}

miravon::ConnectedDeviceInfo PcHost::get_connected_device_info(s32)
{
    return {miravon::ConnectedDevice::Controller, miravon::ConnectedPak::RumblePak};
}

void PcHost::set_rumble(s32 port, bool on)
{
    if (on && !std::exchange(told_rumble[port], true))
        std::fprintf(stderr, "[rumble] first motor start on port %d\n", port + 1);
    controllers.set_rumble(port, on);
}

}
