#include "game/race/ending.h"

#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/race/standings.h"
#include "game/race/tricks/combos.h"
#include "game/race/tricks/detection.h"
#include "game/race/upwards.h"
#include "game/sound/commands.h"
#include "game/sound/effects.h"
#include "game/vehicle/car_update.h"
#include "game/vehicle/drivers/recording.h"
#include "game/vehicle/progress.h"
#include "game/vehicle/slots.h"

#include <algorithm>
#include <ranges>

namespace game {

// Where wrecks are final, several players wait a fixed time for the one who has arrived.
constexpr Global<s32> somebody_has_arrived{0x80143F10};
constexpr Global<f32> finish_timer{0x801525F4};
constexpr f32 finish_seconds = 4;

constexpr f32 resting_speed = 5;
constexpr f32 music_fade_seconds = 3;

extern Routine<f32()> race_time_limit;
extern Routine<s32()> race_finish_settled;

GAME_ROUTINE(0x800FBED8, f32, race_time_limit)()
{
    const bool has_own_limit = race_mode == RaceMode::Ghost && selected_track < ghost_race_seconds.size();
    return has_own_limit ? ghost_race_seconds[selected_track] : 600;
}

f32 seconds_for_race()
{
    switch (race_mode) {
    case RaceMode::Practice: return 1800;
    case RaceMode::Tricks: return trick_goal == TrickGoal::Time ? f32(trick_minutes * 60) : 600;
    case RaceMode::Obstacles: return 300;
    case RaceMode::Battle: return battle_goal == BattleGoal::Time ? f32(battle_minutes * 60) : 1200;
    default: return race_time_limit();
    }
}

static auto all_players() { return std::views::iota(0, std::max<s32>(player_count, 0)); }
static bool has_arrived(s32 car) { return cars[car].laps_done == race_laps; }

static bool waits_by_timer() { return wrecks_are_final && player_count >= 2 && somebody_has_arrived; }

static bool run_finish_timer()
{
    if (finish_timer > 0) finish_timer = finish_timer + clock_frame_seconds;
    else if (std::ranges::any_of(all_players(), has_arrived)) finish_timer = clock_frame_seconds;
    return finish_timer > finish_seconds;
}

GAME_ROUTINE(0x800E7DD0, s32, race_finish_settled)()
{
    if (waits_by_timer()) return run_finish_timer();
    for (s32 i = 0; i < (race_mode == RaceMode::Ghost ? 1 : s32(active_car_count)); ++i) {
        const s32 index = cars[i].index;
        const CarRecord& car = cars[index];
        if (car.driver == Driver::Player && car.speed > resting_speed && (!wrecks_are_final || has_arrived(index)))
            return false;
    }
    return race_mode == RaceMode::Tricks ? s16(scoring_is_over) : true;
}

static bool has_come_to_rest()
{
    const bool all_are_back =
        wrecks_are_final || std::ranges::all_of(all_players(), [](s32 car) { return car_is_in_play(car); });
    const bool ends = race_finish_settled() && all_are_back;
    if (ends && race_mode == RaceMode::Tricks) compute_standings();

    // As the game does: a race of laps is finished anew in every second frame of the console. That keeps its standings up to
    // date, and the other cars brake and the music fades by it. A timer that runs must not start anew.
    const bool is_due = ends || begun_console_frames() > 0;
    if (is_due && !game_clock_timer_expired() && race_mode < RaceMode::Tricks && !waits_by_timer())
        race_finished = race_was_cut_short = 0;
    return ends;
}

static bool retire_wrecked_players()
{
    bool all = true;
    for (const s32 number : all_players()) {
        PlayerRecord& player = players[number];
        if (player.input->resets >= trick_wreck_goal) player.race_state = RaceState::Retires;
        else all = false;
    }
    return all;
}

static bool trick_goal_is_reached()
{
    const auto has_score = [](s32 player) { return trick_scores[player].total >= trick_score_goal; };
    switch (trick_goal) {
    case TrickGoal::Time: return game_clock_timer_expired();
    case TrickGoal::Score: return std::ranges::any_of(all_players(), has_score);
    case TrickGoal::Wrecks: return retire_wrecked_players();
    default: return false;
    }
}

static bool a_team_has_won()
{
    std::ranges::fill(team_scores, 0);
    for (const s32 player : all_players()) team_scores[car_teams[player]] += players[player].score;
    for (u32 team = 0; team < team_scores.size(); ++team) {
        if (last_point_announced[team] || team_scores[team] + 1 != battle_point_goal) continue;
        last_point_announced[team] = 1;
        start_sound_if_enabled(warning_sound, 0, 2, 0);
    }
    return std::ranges::any_of(team_scores, [](s8 score) { return score >= battle_point_goal; });
}

static void rank_with_all_points()
{
    if (race_mode == RaceMode::Battle) battle::land_notices();
    compute_standings();
}

static void watch_battle()
{
    if (battle_goal == BattleGoal::Time && game_clock_timer_expired()) rank_with_all_points();
    else if (battle_goal == BattleGoal::Points && a_team_has_won()) compute_standings();  // what lands later comes too late
    else return;
    race_finished = race_was_cut_short = 1;
}

static void finish()
{
    race_finished = 1;
    compute_standings();
    sound_post_volume_fade(0, music_fade_seconds, 1, 0);
}

static void watch_laps()
{
    if (!std::ranges::all_of(all_players(), [](s32 player) { return players[player_inputs[player].car].finished != 0; }))
        return;
    somebody_has_arrived = std::ranges::any_of(all_players(), has_arrived);
    if (wrecks_are_final) finish_timer = 0;
    finish();
}

static void watch_clock()
{
    if (!game_clock_timer_expired()) return;
    finish();
    for (const s32 player : all_players()) {
        const s32 car = player_inputs[player].car;
        if (has_arrived(car)) continue;
        if (is_heard(cars[car])) start_sound_if_enabled(time_is_up_sound, 0, 1, 0);
        race_was_cut_short = 1;
        return;
    }
}

bool watch_for_end()
{
    if (race_end_request) {
        rank_with_all_points();
        return true;
    }
    if (race_finished) return has_come_to_rest();
    if (begun_console_frames() == 0) return false;

    switch (race_mode) {
    case RaceMode::Single:
    case RaceMode::Practice:
    case RaceMode::Series: watch_laps(); break;
    case RaceMode::Tricks:
        if (trick_goal_is_reached()) race_finished = race_was_cut_short = 1;
        break;
    case RaceMode::Battle: watch_battle(); break;
    default: watch_clock();
    }
    return false;
}

}
