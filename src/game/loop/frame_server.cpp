#include "game/loop/frame_server.h"

#include "game/core/devices/rumble.h"
#include "game/core/devices/scheduler.h"
#include "game/core/devices/screen.h"
#include "game/core/display_list.h"
#include "game/core/frame.h"
#include "game/loop/picture.h"
#include "game/saves/paks/paks.h"
#include "game/sound/library/output/output.h"
#include "game/vehicle/simulation.h"

namespace game {

const Live<GameMessage> wake_message{0x80142D90};

const Live<u32> drawn_frame_parity{0x801161CC};  // for the drawing

extern Routine<void()> handle_scheduler_message;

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
    pacing->retraces_at_submission = pacing->retraces;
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
    stop_pak_manager();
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
    for (MessageType type{}; type != MessageType::FrameReady;) {
        type = receive(main_queue).as<GameMessage>()->type;
        if (type == MessageType::Reset) halt();
    }
    frame_pending = 0;
    frame_dl_end();
    for (;;) handle_scheduler_message();
}

}
