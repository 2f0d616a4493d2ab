#include "game/results/record_updates.h"

#include "game/race/standings.h"
#include "game/race/tricks/combos.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/records.h"
#include "game/vehicle/progress.h"
#include "game/vehicle/slots.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace game {

constexpr f32 feet_per_distance = 528;

extern Routine<void()> update_course_records, update_course_distance, update_course_race_times;
extern Routine<void()> update_mode4_record, update_mode5_record, update_mode6_record;

static const PlayerRecord& car_of(s32 player) { return players[player_inputs[player].car]; }
static std::span<const f32> laps_of(s32 player) { return {lap_times[player], std::min<u32>(result_laps[player], most_laps)}; }
static f32 add_up(f32 sum, std::span<const f32> laps) { return std::accumulate(laps.begin(), laps.end(), sum); }

// Adds each player's race to the record in the player's profile, and to the shared one.
template <class Record>
static void add_to_both(void (*add)(Record&, s32 player), auto own_of, Record& shared, s32 number_to_seal = selected_track)
{
    for (s32 player = 0; player < player_count; ++player) {
        const ProfileReference profile = profile_of(player_inputs[player]);
        const Ptr<ProfileRecords> records = records_of(profile);
        if (!records) continue;
        add(own_of(*records), player);
        add(shared, player);
        seal_record(profile, number_to_seal);
    }
}

static void add_to_course(void (*add)(CourseRecord&, s32 player))
{
    const s32 course = selected_course();
    add_to_both(
        add, [=](ProfileRecords& records) -> auto& { return records.courses[course]; }, course_record_ram[course],
        selected_track + (track_variant ? track_count : 0));
}

// A guest becomes the owner of a place later, under the name that is entered then.
static void add_time(CourseRecord& record, s32 list, f32 time, s32 player)
{
    if (&record != &course_record_ram[selected_course()]) return void(insert_time(record.times[list], time));
    const ProfileReference profile = player_inputs[player].save_profile;
    insert_best_time(selected_course(), list, time, (*profile)->note ? s32(profile.address) : nobody, player);
}

static void add_distance(CourseRecord& record, s32 player)
{
    record.distance = u32(truncate(f32(record.distance) + car_of(player).trip_distance / feet_per_distance));
}

static void add_laps(CourseRecord& record, s32 player)
{
    record.resets += player_inputs[player].resets;
    record.laps += result_laps[player];
    record.seconds = add_up(record.seconds, laps_of(player));
    add_distance(record, player);
}

static void add_race(CourseRecord& record, s32 player)
{
    const std::span laps = laps_of(player);
    for (const f32 lap : laps) add_time(record, best_laps, lap, player);
    if (!laps.empty()) add_time(record, best_average_laps, add_up(0, laps) / f32(laps.size()), player);

    if (const PlayerRecord& car = car_of(player); car.finished) {
        record.races += 1;
        const bool beat_somebody = car.race_position + 1 < active_car_count;
        if (car.race_position < podium_places && beat_somebody) record.podiums[car.race_position] += 1;
        if (wrecks_are_final) record.deadly_races += 1, record.deadly_races_survived += result_laps[player] == race_laps;
    }
    add_laps(record, player);
}

static void add_ghost_race(CourseRecord& record, s32 player)
{
    if (car_of(player).finished) add_time(record, best_ghost_races, car_of(player).finish_time, player);
    record.races += 1;
    record.ghost_races += 1;
    add_laps(record, player);
}

// A race by time lasts as long as was chosen, though its clock runs on while the cars come to rest.
static f32 minutes_of_race()
{
    const f32 minutes = race_clock / 60;
    return std::max(trick_goal == TrickGoal::Time ? std::min(minutes, f32(trick_minutes)) : minutes, 1.0f);
}

static void add_tricks(TrickRecord& record, s32 player)
{
    const TrickScore& score = trick_scores[player];
    record.best_combo = std::max(record.best_combo, u32(score.best_combo));
    record.best_score_per_minute = std::max(record.best_score_per_minute, u32(f32(score.total) / minutes_of_race()));
    record.score += u32(score.total);
    record.minutes += s32(std::lround(minutes_of_race()));
    record.resets += player_inputs[player].resets;
    for (s32 kind = 0; kind < trick_kinds; ++kind) record.tricks[kind] += u32(score.race_counts[kind]);
}

static void add_obstacles(ObstacleRecord& record, s32 player)
{
    const bool got_through = result_laps[player] == 1;
    const f32 time = got_through ? car_of(player).finish_time : race_clock;
    record.seconds += time;
    record.races += 1;
    record.finishes += got_through;
    if (got_through && (record.best_time == 0 || record.best_time > time)) record.best_time = time;
    record.resets += player_inputs[player].resets;
    if (wrecks_are_final) record.deadly_races += 1, record.deadly_races_survived += got_through;
}

static bool has_won_battle(s32 player)
{
    for (u32 place = 0; place < standings.size(); ++place)
        if (standings[place] == player && ties_with_leader[place] == 1) return true;
    return car_teams[player] == car_teams[standings[0]];
}

static void add_battle(BattleRecord& record, s32 player)
{
    for (s32 other = 0; other < player_count; ++other) {
        if (other != player) record.kills += score_matrix[player][other];
        record.deaths += std::abs(score_matrix[other][player]);
    }
    record.battles += 1;
    record.wins += has_won_battle(player);
}

GAME_ROUTINE(0x800F56E0, void, update_course_records)() { add_to_course(add_race); }
GAME_ROUTINE(0x800F54C0, void, update_course_distance)() { add_to_course(add_distance); }
GAME_ROUTINE(0x800F4FEC, void, update_course_race_times)() { add_to_course(add_ghost_race); }

GAME_ROUTINE(0x800F4D94, void, update_mode4_record)()
{
    const s32 arena = selected_track - first_trick_track;
    add_to_both(add_tricks, [=](ProfileRecords& records) -> auto& { return records.tricks[arena]; }, trick_record_ram[arena]);
}

GAME_ROUTINE(0x800F4B8C, void, update_mode5_record)()
{
    add_to_both(add_obstacles, [](ProfileRecords& records) -> auto& { return records.obstacles; }, obstacle_record_ram[0]);
}

GAME_ROUTINE(0x800F497C, void, update_mode6_record)()
{
    const s32 arena = selected_track - first_battle_track;
    add_to_both(add_battle, [=](ProfileRecords& records) -> auto& { return records.battles[arena]; }, battle_record_ram[arena]);
}

GAME_ROUTINE(0x800F5EF8, void, update_mode_records)()
{
    switch (race_mode) {
    case RaceMode::Single:
    case RaceMode::Series: return update_course_records();
    case RaceMode::Practice: return update_course_distance();
    case RaceMode::Ghost: return update_course_race_times();
    case RaceMode::Tricks: return update_mode4_record();
    case RaceMode::Obstacles: return update_mode5_record();
    case RaceMode::Battle: return update_mode6_record();
    }
}

}
