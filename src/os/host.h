// What the console needs of the PC. The program implements it, tests have one of their own.
#pragma once

#include "os/renderer_context.h"

#include <memory>
#include <optional>
#include <span>

namespace miravon {

struct HostInput {
    u16 buttons = 0;  // as the console numbers them
    f32 stick_x = 0, stick_y = 0;
};

enum class ConnectedDevice : u8 { None, Controller, Other };
enum class ConnectedPak : u8 { None, RumblePak, Other };
struct ConnectedDeviceInfo {
    ConnectedDevice connected_device = ConnectedDevice::None;
    ConnectedPak connected_pak = ConnectedPak::None;
};

class Host {
public:
    virtual ~Host() = default;

    // On the thread that will draw.
    virtual std::unique_ptr<renderer::RendererContext> create_render_context() = 0;

    // Does the signal processor's part in a task that is not graphics. False when it is of an unknown kind.
    virtual bool run_task(const OSTask& task) = 0;

    // A frame of sound is a word with the left sample in its upper half.
    virtual void queue_samples(std::span<const u32> frames) = 0;
    virtual u32 get_frames_remaining() = 0;
    virtual void set_frequency(u32 frequency) = 0;

    virtual void poll_input() = 0;
    virtual std::optional<HostInput> get_input(s32 port) = 0;  // nothing when nobody answers
    virtual ConnectedDeviceInfo get_connected_device_info(s32 port) = 0;
    virtual void set_rumble(s32 port, bool on) = 0;

    virtual void gfx_init_callback() {}  // on the thread that draws, as soon as it can
    virtual void vi_callback() = 0;      // at each retrace
};

// Starts the threads that draw, run tasks and beat the time. False, after a message to the player, when nothing can draw.
// The host must outlive the game's threads.
[[nodiscard]] bool start_devices(Host& host);
void stop_devices();

}
