// The beat of the game: its logic runs once for each picture, while the main thread has the last one drawn.
#pragma once

#include "os/messages.h"

namespace game {

// Hands the finished frame to the main thread, sleeps until the next one may begin, and starts it.
extern Routine<void()> wait_next_frame;

// What else runs at the start of each frame, from now on. There is room for ten.
extern Routine<void(Ptr<void()> callback)> register_frame_callback;
extern Routine<void()> init_frame_callbacks, run_frame_callbacks;

constexpr s32 frame_thread_id = 7;

// The main thread wakes the logic only while that rests, its last frame is taken, and no other wake is on its way.
inline constexpr Global<u8> wake_sent{0x80035470}, logic_runs{0x80035471}, frame_pending{0x80035472};
inline constexpr Global<MessageQueue> wake_queue{0x8002ECC0};  // lets the next frame begin
inline const Live<u32> retraces_since_wake{0x80151AE0};
inline const Live<u32> frames_in_flight{0x80114730};  // handed on and not yet drawn

}
