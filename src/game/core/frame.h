// The beat of the game: its logic runs once for each picture, while the main thread has the last one drawn.
#pragma once

#include "guest/routine.h"

namespace game {

// The game's clock counts the screen's retraces.
inline constexpr Global<u32> retrace_count{0x8002EB64};
inline constexpr Global<f32> ticks_per_second{0x8002AFB4};
extern Routine<void()> game_clock_update;

// Hands the finished frame to the main thread, sleeps until the next one may begin, and starts it.
extern Routine<void()> wait_next_frame;

inline constexpr Global<Ptr<void()>[10]> frame_callbacks { 0x801551E8 };
extern Routine<void()> init_frame_callbacks, run_frame_callbacks;

}
