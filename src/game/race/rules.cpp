#include "game/race/rules.h"

#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/hooks.h"
#include "game/saves/series_state.h"

#include <variant>

namespace game {

namespace {

// What holds for a race mode: a number, or the setting that has it.
class Rule {
    std::variant<std::monostate, s32, Setting> source;

public:
    constexpr Rule() = default;  // what held before stays
    constexpr Rule(s32 number) : source(number) {}
    constexpr Rule(Setting setting) : source(setting) {}

    void apply(const auto& variable) const
    {
        if (const s32* number = std::get_if<s32>(&source)) variable = *number;
        if (const Setting* chosen = std::get_if<Setting>(&source)) variable = s32(setting(*chosen));
    }
};

struct Rules {
    Rule laps = 1, computer_cars = 0, backwards = 0, fog = 0, wind = 0, driver_level = Setting::DriverLevel, catch_up = 0;
    Rule damage = 0, final_wrecks = 0, odometer = Setting::Odometer, view_icons = Setting::ViewIcons;
};

}

constexpr Rule kept;

// clang-format off
constexpr Rules rules_by_mode[] = {
    // Single
    {.laps = Setting::Laps, .computer_cars = Setting::ComputerCars, .backwards = Setting::Backwards, .fog = Setting::Fog,
     .wind = Setting::Wind, .catch_up = Setting::CatchUp, .damage = Setting::Damage, .final_wrecks = Setting::FinalWrecks},
    // Practice
    {.backwards = Setting::Backwards, .fog = Setting::Fog, .wind = Setting::Wind, .catch_up = Setting::CatchUp,
     .damage = Setting::Damage},
    // Ghost
    {.laps = 3, .backwards = Setting::Backwards, .fog = Setting::Fog, .driver_level = 1, .catch_up = 2},
    // Series
    {.laps = 3, .computer_cars = 5, .backwards = kept, .fog = kept, .wind = kept, .driver_level = 1, .catch_up = kept,
     .damage = 2, .final_wrecks = kept},
    // Tricks
    {.wind = Setting::Wind, .odometer = 0},
    // Obstacles
    {.odometer = 0, .view_icons = 0},
    // Battle
    {.wind = Setting::Wind, .odometer = 0, .view_icons = 0},
};
constexpr Rules demo_rules{.laps = 3, .computer_cars = 6, .driver_level = 1, .catch_up = 2, .damage = 2, .odometer = kept,
                           .view_icons = kept};
// clang-format on

constexpr std::pair<Setting, const Global<u8>*> screen_switches[] = {
    {Setting::Map, &map_shown},
    {Setting::Radar, &radar_shown},
    {Setting::Clock, &clock_shown},
    {Setting::TimeLeft, &time_left_shown},
    {Setting::Gauge, &gauge_shown},
    {Setting::Speed, &speed_shown},
    {Setting::Standing, &standing_shown},
    {Setting::Gear, &gear_shown},
    {Setting::Kilometres, &speed_in_kilometres},
    {Setting::CarMarkers, &car_markers_shown},
    {Setting::WrongWay, &wrong_way_shown},
};

static void apply(const Rules& rules)
{
    rules.laps.apply(race_laps);
    rules.computer_cars.apply(computer_cars);
    rules.backwards.apply(track_variant);
    rules.fog.apply(fog_level);
    rules.wind.apply(wind_strength);
    rules.driver_level.apply(driver_level);
    rules.catch_up.apply(catch_up_level);
    rules.damage.apply(damage_level);
    rules.final_wrecks.apply(wrecks_are_final);
    rules.odometer.apply(odometer_shown);
    rules.view_icons.apply(view_icons_shown);
}

static void set_direction(s32 value)
{
    track_mirror_flag = value > 0;
    steering_mirrored_again = value > 1;
}

static void apply_series()
{
    const SeriesRace& race = series_races[series_race_number];
    track_variant = race.variant;
    track_mirror_flag = race.mirrored;
    steering_mirrored_again = 0;
    fog_level = race.fog;
    wind_strength = race.wind;
    if (const Ptr<SeriesRecord> series = current_series()) {
        catch_up_level = series->stage;
        wrecks_are_final = series->final_wrecks;
    }
}

static void apply_trick_goal()
{
    trick_goal = TrickGoal(s32(setting(Setting::TrickGoal)));
    trick_variant = setting(Setting::TrickVariant);
    trick_score_goal = setting(Setting::TrickScore);
    trick_minutes = setting(Setting::TrickMinutes);
    trick_wreck_goal = setting(Setting::TrickWrecks);
}

static void apply_battle_goal()
{
    battle_goal = BattleGoal(s32(setting(Setting::BattleGoal)));
    battle_point_goal = setting(Setting::BattlePoints);
    battle_minutes = setting(Setting::BattleMinutes);
    speed_shown = 0;
}

static void apply(RaceMode mode)
{
    if (u32(mode) >= std::size(rules_by_mode)) return;
    apply(rules_by_mode[u32(mode)]);
    if (mode == RaceMode::Series) return apply_series();

    set_direction(mode == RaceMode::Ghost ? 0 : s32(setting(Setting::Direction)));
    if (mode == RaceMode::Single && player_count > 2)
        computer_cars = dravik::race_players_setup_hook(setting(Setting::ComputerCars));
    if (mode == RaceMode::Ghost) ghosts_by_time = setting(Setting::FastestGhosts);
    if (mode == RaceMode::Tricks) apply_trick_goal();
    if (mode == RaceMode::Battle) apply_battle_goal();
    if (mode >= RaceMode::Tricks) map_shown = 0;
}

GAME_ROUTINE(0x800C9BE0, void, setup_players)()
{
    const bool is_demo = state_flags & state_demo_race;
    for (const auto& [chosen, shown] : screen_switches) *shown = setting(chosen);
    if (is_demo) apply(demo_rules);
    else apply(race_mode);
    if (state_flags & screen_states) set_direction(0);
}

}
