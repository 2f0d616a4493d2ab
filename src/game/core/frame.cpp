#include "game/core/frame.h"

#include "game/core/clock.h"
#include "game/core/devices/controllers.h"
#include "game/core/devices/scheduler.h"
#include "game/core/display_list.h"
#include "game/hooks.h"

#include <algorithm>

namespace game {

const Live<Ptr<void()>[10]> frame_callbacks{0x801551E8};
const Live<u8> callbacks_ready{0x801147C4};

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

}
