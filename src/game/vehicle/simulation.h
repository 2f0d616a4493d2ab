// The thread that drives the cars. It runs with each tick of the clock, faster than the frames.
#pragma once

#include "os/threads.h"

namespace game {

extern Routine<void(u32)> sim_thread;
extern Routine<void()> sim_tick;

inline const Live<u16> simulation_gate{0x801525F0};   // the race stands still while it is 0
inline constexpr Global<s32> race_ticks{0x80143FF4};  // below 0 before the start
extern Routine<void(s32 ticks)> reset_race_clock;     // to so many before the start

constexpr u32 simulation_thread_address = 0x80034840;

// So that it never finds a car half changed. The work must take no lock, which the stopped thread may hold.
void with_simulation_stopped(const auto& work)
{
    const Ptr<miravon::OSThread> thread(simulation_thread_address);
    miravon::osStopThread(thread);
    work();
    miravon::osStartThread(*thread);
}

}
