// What the busiest race costs: six cars in four views, at 60 pictures a second, and how long it loads.

#include "bench/game.h"
#include "bench/report.h"
#include "bench/work.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/menus/bindings.h"
#include "game/vehicle/car.h"

#include <cstdio>
#include <ctime>
#include <thread>

using namespace game;
using Clock = std::chrono::steady_clock;

namespace {

struct DrivingHost : BlindHost {
    std::optional<HostInput> get_input(s32) override { return HostInput{.buttons = 0x8000}; }
};

}

static void ask_for_race()
{
    player_count = port_count;
    for (s32 player = 0; player < port_count; ++player) player_inputs[player].port = player;
    save_race_profile(true);
    setting(Setting::ComputerCars) = most_cars - port_count;
    request_game_state(state_race_load);
}

// The processor's time counts all threads: also the sound's and the devices', and how they spin while they wait.
static void follow_frame()
{
    constexpr s32 measured = 480;
    static Clock::time_point asked;
    static std::clock_t start;
    static s32 frames = 0;
    static bool loaded = false;
    if (state_flags == state_start_screen && asked == Clock::time_point()) {
        asked = Clock::now();
        start = std::clock();
        ask_for_race();
    } else if (state_flags == state_countdown && !std::exchange(loaded, true)) {
        report("loading a race", std::chrono::duration<double>(Clock::now() - asked).count(), "s", at_most(1));
        report("the processor's time for it", double(std::clock() - start) / CLOCKS_PER_SEC, "s");
    } else if (state_flags == state_race_runs && frames++ == 0) {
        nanoseconds = 0;
        start = std::clock();
    } else if (frames > measured) {
        const double frame = 1000.0 * double(std::clock() - start) / CLOCKS_PER_SEC / measured;
        report("frame of a race with " + std::to_string(car_count) + " cars in " + std::to_string(view_count) + " views",
               double(nanoseconds) / 1e6 / measured, "ms", at_most(2));
        report("the same in the whole program", frame, "ms");
        std::_Exit(0);
    }
}

int main()
{
    dravik::reset_rewind_hook = follow_frame;
    dravik::race_players_setup_hook = [](s32 wished) { return wished; };
    count_work();
    DrivingHost host;
    start_game(host);
    std::this_thread::sleep_for(std::chrono::minutes(2));
    std::_Exit(1);
}
