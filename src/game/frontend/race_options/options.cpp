#include "game/frontend/race_options/options.h"

#include "game/core/data/heap.h"
#include "game/menus/column.h"
#include "game/saves/awards.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/profiles/profile_settings.h"
#include "game/saves/series_state.h"

#include <algorithm>

namespace game::frontend::race_options {

namespace {

struct Range {
    Setting setting;
    s8 lowest, highest, step = 1;
};

}

// From the option behind the track on. One with two values is a switch.
constexpr Range ranges[option_count - 1] = {
    {Setting::FastestGhosts, 0, 1},  {Setting::Laps, 1, 8},         {Setting::TrickGoal, 0, 2},
    {Setting::TrickVariant, 0, 1},   {Setting::TrickScore, 1, 100}, {Setting::TrickMinutes, 1, 20},
    {Setting::TrickWrecks, 1, 50},   {Setting::BattleGoal, 0, 1},   {Setting::BattlePoints, 5, 50, 5},
    {Setting::BattleMinutes, 1, 20}, {Setting::OwnFaults, 0, 1},    {Setting::Backwards, 0, 1},
    {Setting::Direction, 0, 1},      {Setting::Fog, 0, 3},          {Setting::Wind, 0, 4},
    {Setting::DriverLevel, 0, 3},    {Setting::ComputerCars, 0, 5}, {Setting::CatchUp, 0, 5},
    {Setting::Damage, 0, 2},         {Setting::FinalWrecks, 0, 1},
};

constexpr s32 largest_circuit = 5, most_players_with_computer_cars = 2;
constexpr s8 steering_mirrored_too = 2;
constexpr u32 buttons_for_mirrored_steering = 0x3C000;

TrackRange tracks_of_mode()
{
    switch (race_mode) {
    case RaceMode::Tricks: return {first_trick_track, obstacle_track};
    case RaceMode::Obstacles: return {obstacle_track, track_count};
    case RaceMode::Battle: return {first_battle_track, first_trick_track};
    default: return {0, circuits};
    }
}

GAME_ROUTINE(0x8038B834, s32, track_selectable)(s32 track)
{
    return tracks_of_mode().contains(track) && enabled_tracks[track] && any_player_record_flag_set(track);
}

bool track_needs_more_memory() { return !expansion_memory_flag && selected_track == largest_circuit; }

static s32 offered_by_rules(s32 option)
{
    const s32 by_table = offered_in_mode[mode_number()][option];
    const auto with_trick_goal = [&](TrickGoal goal) {
        return race_mode == RaceMode::Tricks ? setting(Setting::TrickGoal) == s32(goal) : by_table;
    };
    const auto with_battle_goal = [&](BattleGoal goal) {
        return race_mode == RaceMode::Battle ? setting(Setting::BattleGoal) == s32(goal) : by_table;
    };
    switch (option) {
    case FastestGhosts: return ghosts_are_offered ? by_table : 0;
    case TrickScore: return with_trick_goal(TrickGoal::Score);
    case TrickMinutes: return with_trick_goal(TrickGoal::Time);
    case TrickWrecks: return with_trick_goal(TrickGoal::Wrecks);
    case BattlePoints:
    case OwnFaults: return with_battle_goal(BattleGoal::Points);
    case BattleMinutes: return with_battle_goal(BattleGoal::Time);
    case Backwards: return selected_track < circuits;
    case ComputerCars: return race_mode == RaceMode::Single && player_count > most_players_with_computer_cars ? 0 : by_table;
    case Damage: return player_count == 1 ? 0 : by_table;
    default: return by_table;
    }
}

GAME_ROUTINE(0x8038ACB0, s32, race_option_available, a1)(s32 option)
{
    return option != Track && track_needs_more_memory() ? 0 : offered_by_rules(option);
}

void list_options()
{
    s32 count = 0;
    for (s32 option = 0; option < option_count; ++option)
        if (race_option_available(option)) listed[count++] = option;
    listed_count = count;
    cursor = std::min<s32>(cursor, std::max(count - 1, 0));
}

bool can_change(Option option)
{
    if (race_mode == RaceMode::Series) return option == FinalWrecks && series_race_number == 0;
    return race_mode != RaceMode::Ghost || option != Laps;
}

// A pak may hold any byte, and the race looks into tables with these.
void read_settings()
{
    for (const Range& range : ranges) {
        const s32 value = read_save_setting(profile_of(player_inputs[0]), range.setting);
        const s32 highest = range.setting == Setting::Direction ? steering_mirrored_too : range.highest;
        setting(range.setting) = value >= range.lowest && value <= highest ? value : default_setting_value(range.setting);
    }
}

void store_settings(s32 player)
{
    for (const Range& range : ranges)
        store_save_setting(profile_of(player_inputs[player]), range.setting, setting(range.setting));
}

static s32 stepped(const Range& range, s32 step)
{
    if (range.highest == 1) return !setting(range.setting);
    const s32 value = setting(range.setting) + step * range.step;
    return value < range.lowest ? range.highest : value > range.highest ? range.lowest : value;
}

void change(Option option, s32 step)
{
    if (option == Track) {
        selected_track = next_choice(selected_track, step, track_count, track_selectable);
        return read_settings();
    }
    const Ptr<SeriesRecord> series = race_mode == RaceMode::Series ? current_series() : nullptr;
    if (series) setting(Setting::FinalWrecks) = series->final_wrecks;
    const Range& range = ranges[option - 1];
    setting(range.setting) = stepped(range, step);
    if (option == Direction && (player_inputs[0].input.held & buttons_for_mirrored_steering) == buttons_for_mirrored_steering)
        setting(Setting::Direction) = steering_mirrored_too;
    if (series) {
        series->final_wrecks = setting(Setting::FinalWrecks);
        store_profile_entry76(player_inputs[series_player].save_profile);
    }
}

}
