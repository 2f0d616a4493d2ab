#include "game/core/frame.h"

#include "game/core/controllers.h"
#include "os/messages.h"

namespace game {

namespace {

struct FrameMessage {
    Small<u16> type;
    GAP(0x02, 0x04)
};

}

constexpr u16 frame_ready = 2750;

constexpr Global<MessageQueue> main_queue{0x8002ECF8};
constexpr Global<MessageQueue> wake_queue{0x8002ECC0};

// The main thread wakes this one only while the logic rests, the last frame is taken, and no other wake is on its way.
constexpr Global<u8> wake_sent{0x80035470};
constexpr Global<u8> logic_runs{0x80035471};
constexpr Global<u8> frame_pending{0x80035472};

constexpr Global<Ptr<void>> next_command{0x801497C8};
constexpr Global<Ptr<void>> frame_commands{0x801497F4};

constexpr Global<u8> callbacks_ready{0x801147C4};

GAME_ROUTINE(0x800C9AE0, void, wait_next_frame)()
{
    frame_pending = 1;
    const Local<FrameMessage> message;
    message->type = frame_ready;
    send(main_queue, message);

    logic_runs = 0;
    try_receive(wake_queue);  // a stale one would start the frame too early
    receive(wake_queue);
    while (try_receive(wake_queue)) {}
    logic_runs = 1;
    wake_sent = 0;

    frame_commands = next_command;
    game_clock_update();
    update_player_inputs();
    run_frame_callbacks();
}

GAME_ROUTINE(0x800C9528, void, run_frame_callbacks)()
{
    if (!callbacks_ready) init_frame_callbacks();
    for (const Ptr<void()>& callback : frame_callbacks)
        if (callback) callback();
}

}
