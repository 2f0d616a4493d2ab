#include "os/device_threads.h"
#include "os/paks.h"

#include <algorithm>
#include <cmath>

namespace miravon {

constexpr s32 port_count = 4;
constexpr u16 standard_controller = 5;
constexpr u8 pak_is_in = 1, pak_was_pulled = 2;
constexpr u8 no_answer = 8;

// Gives the ports that answer, one bit each.
static u8 write_status(Ptr<OSContStatus> status)
{
    u8 answering = 0;
    for (s32 port = 0; port < port_count; ++port) {
        const ConnectedDeviceInfo info = devices().host.get_connected_device_info(port);
        const u8 filled = was_slot_exchanged(port) ? pak_is_in | pak_was_pulled : pak_is_in;
        if (info.connected_device == ConnectedDevice::None) {
            status[port].error = no_answer;
            continue;
        }
        status[port].type = info.connected_device == ConnectedDevice::Controller ? standard_controller : 0;
        status[port].status = info.connected_pak == ConnectedPak::None ? 0 : filled;
        status[port].error = 0;
        answering = u8(answering | 1 << port);
    }
    return answering;
}

GAME_ROUTINE(0x80009450, s32, osContInit)(Ptr<MessageQueue>, Ptr<u8> pattern, Ptr<OSContStatus> status)
{
    write_status(status);  // what the slots hold by now hasn't taken the place of anything
    *pattern = write_status(status);
    return 0;
}

GAME_ROUTINE(0x80009730, s32, osContStartQuery)(Ptr<MessageQueue>)
{
    post_event(OSEvent::Controllers);
    return 0;
}

GAME_ROUTINE(0x800097AC, void, osContGetQuery)(Ptr<OSContStatus> status) { write_status(status); }

GAME_ROUTINE(0x800097D0, s32, osContStartReadData)(Ptr<MessageQueue>)
{
    devices().host.poll_input();
    post_event(OSEvent::Controllers);
    return 0;
}

namespace {

struct Stick {
    s8 x, y;
};

}

// The console's stick moves in an octagon: to 82 along the axes, to 69 in both directions along the diagonals.
static Stick stick_of(f32 x, f32 y)
{
    constexpr f32 pi = 3.1415927f, half_pi = 1.5707964f, quarter_pi = 0.7853982f;
    constexpr f32 edge_distance = 80.7239f, edge_angle = 1.3941457f;

    const f32 length = std::min(1.0f, std::sqrt(x * x + y * y));
    const f32 angle = std::atan2(y, x);
    f32 from_axis = std::fmod(angle + 2 * pi, half_pi);
    if (from_axis > quarter_pi) from_axis = half_pi - from_axis;
    const f32 reach = edge_distance / std::sin(pi - from_axis - edge_angle) * length;
    return {s8(truncate(std::cos(angle) * reach)), s8(truncate(std::sin(angle) * reach))};
}

GAME_ROUTINE(0x80009854, void, osContGetReadData)(Ptr<OSContPad> pads)
{
    for (s32 port = 0; port < port_count; ++port) {
        const auto input = devices().host.get_input(port);
        if (!input) continue;
        const Stick stick = stick_of(input->stick_x, input->stick_y);
        pads[port].buttons = input->buttons;
        pads[port].stick_x = stick.x;
        pads[port].stick_y = stick.y;
        pads[port].error = 0;
    }
}

// Mods may ask for any.
static bool is_port(s32 channel) { return channel >= 0 && channel < port_count; }

constexpr s32 motor_is_ready = 8;
constexpr s32 no_controller = 4;

GAME_ROUTINE(0x8000A194, s32, osMotorInit)(Ptr<MessageQueue> queue, Ptr<OSPfs> pak, s32 channel)
{
    pak->queue = queue;
    pak->channel = channel;
    pak->active_bank = 0xFF;
    pak->status = 0;
    if (!is_port(channel)) return no_controller;
    const ConnectedDeviceInfo info = devices().host.get_connected_device_info(channel);
    if (info.connected_device != ConnectedDevice::Controller) return no_controller;
    if (info.connected_pak == ConnectedPak::None) return PakMissing;
    if (info.connected_pak != ConnectedPak::RumblePak) return PakWrongDevice;
    pak->status = motor_is_ready;
    return PakOk;
}

GAME_ROUTINE(0x80009F20, s32, osMotorAccess)(Ptr<OSPfs> pak, s32 on)
{
    if (!(pak->status & motor_is_ready)) return PakInvalid;
    if (is_port(pak->channel)) devices().host.set_rumble(pak->channel, on != 0);
    return PakOk;
}

}
