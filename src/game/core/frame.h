// The beat of the game: its logic runs once for each picture, while the main thread has the last one drawn.
#pragma once

#include "game/boot/clock.h"
#include "os/messages.h"

namespace game {

// Hands the finished frame to the main thread, sleeps until the next one may begin, and starts it.
extern Routine<void()> wait_next_frame;

// For a frame after a change of state: what the last one drew is dropped, and the clock stands still.
void start_frame_at_once();

// What else runs at the start of each frame, from now on. There is room for ten.
extern Routine<void(Ptr<void()> callback)> register_frame_callback;
extern Routine<void()> init_frame_callbacks, run_frame_callbacks;

constexpr s32 frame_thread_id = 7;

// What the main thread does once all other threads run.
[[noreturn]] void serve_frames();
inline constexpr Global<MessageQueue> wake_queue{0x8002ECC0};  // lets the next frame begin
inline constexpr Global<u32> frames_in_flight{0x80114730};     // handed on and not yet drawn

}
