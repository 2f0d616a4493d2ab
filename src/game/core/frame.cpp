#include "game/core/frame.h"

#include "game/boot/scheduler.h"
#include "game/boot/screen.h"
#include "game/core/controllers.h"
#include "game/core/display_list.h"
#include "game/core/picture.h"
#include "game/core/rumble.h"
#include "game/hooks.h"
#include "game/sound/services.h"
#include "game/vehicle/simulation.h"

#include <algorithm>

namespace game {

constexpr Global<GameMessage> wake_message{0x80142D90};

// The main thread wakes this one only while the logic rests, the last frame is taken, and no other wake is on its way.
constexpr Global<u8> wake_sent{0x80035470};
constexpr Global<u8> logic_runs{0x80035471};
constexpr Global<u8> frame_pending{0x80035472};

constexpr Global<Ptr<GraphicsCommand>> frame_commands{0x801497F4};

constexpr Global<Ptr<void()>[10]> frame_callbacks { 0x801551E8 };
constexpr Global<u8> callbacks_ready{0x801147C4};

// For the drawing.
constexpr Global<u32> drawn_frame_parity{0x801161CC};
constexpr Global<u32> retraces_since_wake{0x80151AE0};

extern Routine<void()> handle_scheduler_message;

GAME_ROUTINE(0x800C9AE0, void, wait_next_frame)()
{
    frame_pending = 1;
    const Local<GameMessage> message;
    message->type = MessageType::FrameReady;
    send(main_queue, message);

    logic_runs = 0;
    try_receive(wake_queue);  // a stale one would start the frame too early
    receive(wake_queue);
    while (try_receive(wake_queue)) {}
    logic_runs = 1;
    wake_sent = 0;

    frame_commands = scene_list.position();
    game_clock_update();
    update_player_inputs();
    run_frame_callbacks();
}

void start_frame_at_once()
{
    while (gfx_tasks_in_flight != 0) yield_hook();
    screen_list.start(nullptr);
    begin_gfx_frame();
    frame_commands = scene_list.position();
    update_player_inputs();
}

GAME_ROUTINE(0x800B73E4, void, init_frame_callbacks)()
{
    if (callbacks_ready) return;
    callbacks_ready = 1;
    for (Ptr<void()>& callback : frame_callbacks) callback = nullptr;
}

GAME_ROUTINE(0x800B7438, void, register_frame_callback)(Ptr<void()> callback)
{
    init_frame_callbacks();
    const auto place = std::ranges::find_if(frame_callbacks, [](const Ptr<void()>& taken) { return !taken; });
    if (place != frame_callbacks.end()) *place = callback;
}

GAME_ROUTINE(0x800C9528, void, run_frame_callbacks)()
{
    init_frame_callbacks();
    for (const Ptr<void()>& callback : frame_callbacks)
        if (callback) callback();
}

// The picture on the screen is the last one, not more than one is still being drawn, and none was handed on since the retrace.
static bool next_frame_may_begin()
{
    return osViGetCurrentFramebuffer() == osViGetNextFramebuffer() && !logic_runs && !wake_sent && !frame_pending &&
           screen_retraces != retraces_at_submission && frames_in_flight <= 1;
}

static void handle_retrace()
{
    if (next_frame_may_begin()) {
        retraces_since_wake = 0;
        begin_gfx_frame();
        wake_sent = 1;
        wake_message->type = MessageType::Wake;
        send(wake_queue, address_of(wake_message));
    }
    retraces_since_wake += 1;
}

static void hand_on_frame()
{
    frame_pending = 0;
    submit_gfx_task();
    retraces_at_submission = screen_retraces;
    current_slot = !current_slot;
    frames_in_flight += 1;
}

[[noreturn]] static void halt()
{
    set_sound_hw_flag();
    vi_set_current_mode();
    osViBlack(1);
    simulation_gate = 0;
    rumble_pak_update();
    idle_loop();
}

GAME_ROUTINE(0x800EE5DC, void, handle_scheduler_message)()
{
    const Ptr<GameMessage> message = receive(main_queue).as<GameMessage>();
    switch (message->type) {
    case MessageType::Retrace: return handle_retrace();
    case MessageType::TaskDone:
        drawn_frame_parity = !drawn_frame_parity;
        frames_in_flight -= 1;
        return;
    case MessageType::FrameReady: return hand_on_frame();
    case MessageType::Reset: halt();
    default: return;
    }
}

// The first frame was opened before there was any logic, so it has nothing to show.
void serve_frames()
{
    while (receive(main_queue).as<GameMessage>()->type != MessageType::FrameReady) {}
    frame_pending = 0;
    frame_dl_end();
    for (;;) handle_scheduler_message();
}

}
