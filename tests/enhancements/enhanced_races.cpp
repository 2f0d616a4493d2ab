/*
 * Plays races with the port's additions switched on, through the steps that several tests share.
 * play_enhanced() sets the options, installs the hooks inside the running game and goes to the
 * start screen before it runs the test's script. The script then starts a race, drives or rewinds
 * to a given tick, and leaves. Most steps wait for a state of the game with a time limit, so a
 * race that gets stuck fails the test.
 */
#include "tests/enhancements/enhanced_races.h"

#include "enhancements/accessories.h"
#include "enhancements/races.h"
#include "enhancements/rewind.h"
#include "enhancements/scenes.h"
#include "game/race/ending.h"
#include "game/results/results.h"
#include "game/saves/ghost_files.h"
#include "game/saves/profiles/profile_files.h"
#include "game/vehicle/player.h"
#include "game/vehicle/simulation.h"
#include "settings/settings.h"

#include <cmath>

using namespace game;

void EnhancedRaces::play_enhanced(const std::function<void()>& script)
{
    dravik::rewind_enabled = dravik::save_ghosts_on = true;
    play([&] {
        dravik::plug_in_accessories();
        dravik::lift_race_limits();
        dravik::follow_scenes();
        dravik::offer_rewind([this] { return is_held; });
        ASSERT_TRUE(reach(state_start_screen, 10));
        script();
    });
}

void EnhancedRaces::TearDown()
{
    // The game is taken down first, while rewinding is still enabled.
    Played::TearDown();
    dravik::rewind_enabled = false;
}

void EnhancedRaces::start(RaceMode mode, s32 players)
{
    race_mode = mode;
    ASSERT_TRUE(begin_race(players));
    ASSERT_TRUE(reach(state_race_runs, 5));
}

void EnhancedRaces::leave()
{
    race_end_request = 1;
    EXPECT_TRUE(pass_until([] { return state_flags & (state_results | state_race_menu); }, 5));
    leave_results();
}

void EnhancedRaces::drive_to(s32 tick, f32 swerving)
{
    const auto step = [&] {
        // Whole-number division holds the stick still for 20 ticks at a time: ticks 40 to 59 all
        // use sin(2). A stretch driven again after a rewind therefore gets the same input.
        host.inputs[0] = {.buttons = pad_a, .stick_x = swerving * std::sin(f32(race_ticks / 20))};
        return race_ticks >= tick;
    };
    EXPECT_TRUE(pass_until(step, f32(tick - race_ticks) / 60 + 1));
}

void EnhancedRaces::rewind_to(s32 tick)
{
    is_held = true;
    EXPECT_TRUE(pass_until([=] { return race_ticks <= tick; }, f32(race_ticks - tick) / 60 + 0.2f));
}

s32 EnhancedRaces::ticks_in(f32 seconds)
{
    // The result is negative when the race was rewound meanwhile.
    const s32 before = race_ticks;
    pass(seconds);
    return race_ticks - before;
}

void EnhancedRaces::create_driver()
{
    const Local<u8> name(16);
    name[0] = 'Z';
    ASSERT_TRUE(load_profile(player_inputs[0].save_profile = create_profile(0, name)));
}

bool EnhancedRaces::finish_and_save()
{
    players[0].finished = 1;
    players[0].finish_time = race_clock;
    race_end_request = 1;
    host.inputs[0].emplace();
    EXPECT_TRUE(reach(state_results, 2));
    pass(0.2f);
    if (results_page == ResultsPage::Ghost) press_each({pad_down, pad_a, pad_down, pad_a});
    leave_results();
    return bool(open_ghosts->first);
}
