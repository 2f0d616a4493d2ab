// How long the game's threads work for their frames, without the time in which they wait for each other.
#pragma once

#include "game/core/devices/controllers.h"
#include "game/core/frame.h"
#include "game/loop/game_loop.h"
#include "game/loop/picture.h"
#include "game/vehicle/simulation.h"

#include <atomic>

inline std::atomic<s64> nanoseconds = 0;

inline s64 now() { return std::chrono::steady_clock::now().time_since_epoch() / std::chrono::nanoseconds(1); }

inline thread_local s64 waited = 0;

// Counts the time that a routine works.
template <const auto& routine> void timed(u8*, zarn_context* cpu)
{
    const s64 start = now();
    routine.run_body(*cpu);
    nanoseconds += now() - start - std::exchange(waited, 0);
}

inline void timed_wait(u8*, zarn_context* cpu)
{
    const s64 start = now();
    game::wait_next_frame.run_body(*cpu);
    waited += now() - start;
}

inline void count_work()
{
    game::game_frame.instead = timed<game::game_frame>;
    game::wait_next_frame.instead = timed_wait;
    game::begin_gfx_frame.instead = timed<game::begin_gfx_frame>;
    game::submit_gfx_task.instead = timed<game::submit_gfx_task>;
    game::read_controllers.instead = timed<game::read_controllers>;
    game::sim_tick.instead = timed<game::sim_tick>;
}
