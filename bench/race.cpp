// What the busiest race costs: six cars in four views, at 60 pictures a second, and how long it loads.

#include "bench/game.h"
#include "bench/report.h"
#include "bench/time.h"
#include "bench/work.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/vehicle/car.h"

using namespace game;

// The processor's time counts all threads, also the sound's and the devices'.
static void follow_frame()
{
    constexpr s32 measured = 480;
    static double asked = 0, start;
    static s32 frames = 0;
    static bool loaded = false;
    if (state_flags == state_start_screen && asked == 0) {
        // Also the mark that the race has been asked for: while it is 0 the start screen asks, and
        // later calls there do nothing.
        asked = time_on(CLOCK_MONOTONIC);
        start = time_on(CLOCK_PROCESS_CPUTIME_ID);
        ask_for_race(port_count);
        // The players take one car for each port, and the computer drives the rest.
        setting(Setting::ComputerCars) = most_cars - port_count;
    } else if (state_flags == state_countdown && !std::exchange(loaded, true)) {
        report("loading a race", (time_on(CLOCK_MONOTONIC) - asked) / 1e3, "s", at_most(1));
        report("the processor's time for it", (time_on(CLOCK_PROCESS_CPUTIME_ID) - start) / 1e3, "s");
    } else if (state_flags == state_race_runs && frames++ == 0) {
        // Both counts begin anew with the race's first frame, so that loading and countdown stay
        // out of them.
        nanoseconds = 0;
        start = time_on(CLOCK_PROCESS_CPUTIME_ID);
    } else if (frames > measured) {
        // The condition before this one raises frames at each call in the race. It was 1 when
        // start was set and is 481 now, so exactly 480 frames lie between.
        const double frame = (time_on(CLOCK_PROCESS_CPUTIME_ID) - start) / measured;
        report("frame of a race with " + std::to_string(car_count) + " cars in " + std::to_string(view_count) + " views",
               double(nanoseconds) / 1e6 / measured, "ms", at_most(2));
        report("the same in the whole program", frame, "ms");
        std::_Exit(0);
    }
}

int main()
{
    dravik::reset_rewind_hook = follow_frame;
    // Keeps the number of players that was asked for, whatever the setup would make of it.
    dravik::race_players_setup_hook = [](s32 wished) { return wished; };
    count_work();
    DrivingHost host;
    run_game(host);
}
