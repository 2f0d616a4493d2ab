#include "game/core/clock.h"
#include "game/core/devices/controllers.h"
#include "game/core/devices/scheduler.h"
#include "game/core/frame.h"
#include "game/core/race_rules.h"
#include "tests/game/game.h"

using namespace game;

// Variables that their files keep to themselves.
const Global<MessageQueue> controller_lock{0x801497A8};
const Global<u8> blank_frames{0x80111960};
const Global<f32> repeat_seconds{0x80123F94};
const Global<u32[4]> collected_buttons{0x80149B10}, buttons{0x80149B30};
const Global<s8[4][2]> sticks{0x80149B50}, stick_ranges{0x80149AF8};

static u32 frames_counted;

namespace frame_models {

using namespace game;
constexpr Section section = Section::Added;
extern Routine<void()> count_frame, tick;
extern Routine<void(u32)> main_thread, logic_thread;

GAME_ROUTINE(0x80900300, void, count_frame)() { ++frames_counted; }
GAME_ROUTINE(0x80900304, void, tick)() { ++retrace_count; }

// Takes each frame and wakes the logic more often than it has to.
GAME_ROUTINE(0x8090030C, void, main_thread)(u32)
{
    for (;;) {
        const Message message = receive(main_queue);
        EXPECT_TRUE(*message.as<u16>() == 2750 && frame_pending && !logic_runs);
        for (int wakes = 0; wakes < 3; ++wakes) send(wake_queue, nullptr);
    }
}

GAME_ROUTINE(0x80900310, void, logic_thread)(u32)
{
    const struct {
        u32 buttons, pressed, held, repeated;
    } frames[] = {
        {5, 0, 0, 0}, {5, 0, 5, 4}, {5, 0, 5, 0}, {5, 0, 5, 0}, {5, 0, 5, 0}, {5, 0, 5, 4}, {1, 0, 1, 0}, {4, 4, 4, 4},
    };
    for (const auto& frame : frames) {
        collected_buttons[2] |= frame.buttons & ~std::exchange(buttons[2], frame.buttons);
        wait_next_frame();
        const Input input = player_inputs[0].input;
        EXPECT_TRUE(input.pressed == frame.pressed && input.held == frame.held && input.repeated == frame.repeated);
        EXPECT_TRUE(player_inputs[1].input.held == 0 && main_queue->count == 0);
    }
    EXPECT_TRUE(player_inputs[0].input.stick.x == -1 && player_inputs[0].input.stick.y == 0.5f);
    EXPECT_TRUE(frames_counted == std::size(frames));

    buttons[2] = 0;
    for (const u32 tapped : {8, 8, 0}) {  // between two frames
        collected_buttons[2] = tapped;
        wait_next_frame();
        const Input input = player_inputs[0].input;
        EXPECT_TRUE(input.pressed == tapped && input.held == tapped && input.repeated == tapped);
    }
    finish();
}

}

TEST_F(Game, FramesReadTheControllers)
{
    model(game_clock_update, frame_models::tick);
    create_queue(main_queue, Ptr<Message>(free_memory), 8);
    create_queue(wake_queue, Ptr<Message>(free_memory + 0x20), 8);
    create_lock(controller_lock, Ptr<Message>(free_memory + 0x40));
    register_frame_callback(frame_models::count_frame);
    frames_counted = 0;

    ticks_per_second = 60;
    repeat_seconds = 0.05f;  // buttons repeat after more than three ticks
    blank_frames = 1;        // the first frame sees no input
    player_count = 1;
    player_inputs[0].port = player_inputs[1].port = 2;
    sticks[2][0] = -100;
    sticks[2][1] = 35;
    stick_ranges[2][0] = stick_ranges[2][1] = 70;

    schedule_thread(create_thread(frame_models::main_thread, 10));
    run(create_thread(frame_models::logic_thread, 10));
}
