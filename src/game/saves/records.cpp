#include "game/saves/records.h"

#include <algorithm>

namespace game {

// So many counters, one behind the other.
template <class T> static void add_counts(T& first_sum, T& first, s32 count)
{
    for (s32 i = 0; i < count; ++i) address_of(first_sum)[i] += address_of(first)[i];
}

static void add(CourseRecord& sum, CourseRecord& own)
{
    sum.seconds += own.seconds;
    add_counts(sum.laps, own.laps, 9);
    sum.distance += own.distance;
    sum.coins |= own.coins;
}

static void add(TrickRecord& sum, TrickRecord& own)
{
    sum.best_combo = std::max(sum.best_combo, own.best_combo);
    sum.best_score_per_minute = std::max(sum.best_score_per_minute, own.best_score_per_minute);
    sum.score += own.score;
    add_counts(sum.minutes, own.minutes, 2);
    add_counts(sum.tricks[0], own.tricks[0], s32(std::size(own.tricks)));
    sum.coins |= own.coins;
}

static void add(BattleRecord& sum, BattleRecord& own) { add_counts(sum.battles, own.battles, 4); }

static void keep_best(f32& best, f32 time)
{
    if (time > 0 && (best == 0 || best > time)) best = time;
}

static void add(ObstacleRecord& sum, ObstacleRecord& own)
{
    keep_best(sum.best_time, own.best_time);
    sum.seconds += own.seconds;
    add_counts(sum.races, own.races, 5);
}

static void add(SeriesResultRecord& sum, SeriesResultRecord& own)
{
    add_counts(sum.completed, own.completed, 6);
    sum.best_points = std::max(u16(sum.best_points), u16(own.best_points));
    keep_best(sum.best_time, own.best_time);
    sum.points += own.points;
}

GAME_ROUTINE(0x800F769C, void, accumulate_profile_stats)(ProfileReference profile)
{
    const Ptr<ProfileRecords> own = records_of(profile);
    if (!own) return;
    const auto add_each = [](const auto& sums, auto* records) {
        for (auto& sum : sums) add(sum, *records++);
    };
    add_each(course_record_ram, own->courses);
    add_each(trick_record_ram, own->tricks);
    add_each(battle_record_ram, own->battles);
    add_each(obstacle_record_ram, &own->obstacles);
    add_each(series_record_ram, own->series_results);
}

GAME_ROUTINE(0x80094A54, void, remove_profile_from_records)(ProfileReference profile)
{
    for (u32 course = 0; course < record_tables.size(); ++course)
        for (s32 list = 0; list < ranked_lists; ++list) {
            s32* const owners = record_tables[course][list];
            f32* const times = course_record_ram[course].times[list];
            s32 kept = 0;
            for (s32 place = 0; place < ranked_places; ++place)
                if (owners[place] != s32(profile.address)) owners[kept] = owners[place], times[kept++] = times[place];
            for (; kept < ranked_places; ++kept) owners[kept] = nobody, times[kept] = 0;
        }
}

}
