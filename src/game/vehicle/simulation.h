// The thread that drives the cars. It runs with each tick of the clock, faster than the frames.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void(u32)> sim_thread;
extern Routine<void()> sim_tick;

inline const Live<u16> simulation_gate{0x801525F0};   // the race stands still while it is 0
inline constexpr Global<s32> race_ticks{0x80143FF4};  // below 0 before the start
extern Routine<void(s32 ticks)> reset_race_clock;     // to so many before the start

}
