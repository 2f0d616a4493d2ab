// How long the game's threads work for a frame, as a share of the time that they have at 60 pictures a second.

#include "game/core/frame.h"
#include "bench/game.h"
#include "game/core/controllers.h"
#include "game/loop/game_loop.h"
#include "game/loop/picture.h"

#include <atomic>
#include <cstdio>
#include <thread>

using namespace miravon;
using namespace std::chrono_literals;

static std::atomic<s64> nanoseconds = 0;

static s64 now() { return std::chrono::steady_clock::now().time_since_epoch() / 1ns; }

static thread_local s64 waited = 0;

// Counts the time that a routine works.
template <const auto& routine> static void timed(u8*, zarn_context* cpu)
{
    const s64 start = now();
    routine.run_body(*cpu);
    nanoseconds += now() - start - std::exchange(waited, 0);
}

static void timed_wait(u8*, zarn_context* cpu)
{
    const s64 start = now();
    game::wait_next_frame.run_body(*cpu);
    waited += now() - start;
}

int main()
{
    game::game_frame.instead = timed<game::game_frame>;
    game::wait_next_frame.instead = timed_wait;
    game::begin_gfx_frame.instead = timed<game::begin_gfx_frame>;
    game::submit_gfx_task.instead = timed<game::submit_gfx_task>;
    game::read_controllers.instead = timed<game::read_controllers>;
    BlindHost host;
    start_game(host);

    constexpr int measured = 300;
    while (BlindHost::pictures < measured) std::this_thread::sleep_for(1ms);
    const double frame = double(nanoseconds) / 1e6 / measured;
    std::printf("frame: %.3f ms, %.2f %% of 16.7 ms (at most 6 %%)\n", frame, frame / 0.167);
    std::fflush(stdout);
    std::_Exit(0);
}
