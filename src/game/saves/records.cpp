/*
 * Keeps the sums over the profiles and the ranked lists of best times. accumulate_profile_stats
 * adds one profile to the sums, so they must be cleared by reset_menu_state_tables before a new
 * count, or a profile would count twice. The best times go their own way, through
 * merge_save_best_times and insert_best_time. A time, its owner and, on the selected course, its
 * setter stand at the same place in three tables, which must be shifted together.
 */
#include "game/saves/records.h"

#include "game/library/memory.h"
#include "game/saves/paks/pak_scan.h"

namespace game {

// So many counters, one behind the other.
template <class T> static void add_counts(T& first_sum, T& first, s32 count)
{
    // Relies on members of one type that lie side by side; one put between them would be added
    // too, and the last left out.
    for (s32 i = 0; i < count; ++i) address_of(first_sum)[i] += address_of(first)[i];
}

// The best times are not added here, as they enter through merge_save_best_times.
static void add(CourseRecord& sum, CourseRecord& own)
{
    sum.seconds += own.seconds;
    add_counts(sum.laps, own.laps, 9);
    sum.distance += own.distance;
    // Joined bit by bit, so a coin that two profiles have found counts once.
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
    // A time of 0 means none: any real time replaces it, and it replaces nothing. Starting from 0,
    // the times 62, 0 and 60 leave 62, 62 and 60.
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
        // The table of sums sets how many are added, and the profile's records are walked in step
        // with it.
        for (auto& sum : sums) add(sum, *records++);
    };
    add_each(course_record_ram, own->courses);
    add_each(trick_record_ram, own->tricks);
    add_each(battle_record_ram, own->battles);
    add_each(obstacle_record_ram, &own->obstacles);
    add_each(series_record_ram, own->series_results);
}

template <class T> static void clear(const Global<T>& table) { game_memset(address_of(table), 0, sizeof(T)); }

GAME_ROUTINE(0x800C9404, void, reset_menu_state_tables)()
{
    constexpr u32 counts = offsetof(CourseRecord, seconds);
    // Cleared from seconds to the end; what lies before that in the record stays.
    for (CourseRecord& record : course_record_ram) game_memset(address_of(record.seconds), 0, sizeof record - counts);
    clear(trick_record_ram);
    clear(battle_record_ram);
    clear(obstacle_record_ram);
    clear(series_record_ram);
}

s32 insert_time(f32 (&times)[ranked_places], f32 time)
{
    // The times rise, with zeros for the free places at the end. 61 goes between 60 and 62, and a
    // second 60 goes behind the first, since only a slower time gives way. If none does, the
    // result is ranked_places and nothing is inserted.
    const s32 place = s32(std::ranges::find_if(times, [=](f32 other) { return other == 0 || other > time; }) - times);
    if (place < ranked_places) insert_at(times, place, time);
    return place;
}

void insert_best_time(s32 course, s32 list, f32 time, s32 owner, s32 setter)
{
    const s32 place = insert_time(course_record_ram[course].times[list], time);
    if (place == ranked_places) return;
    insert_at(record_tables[course][list], place, owner);
    // Setters are kept for the selected course alone, so a time for another course has none.
    if (course == selected_course()) insert_at(record_setters[list], place, setter);
}

static void remove_best_time(s32 course, s32 list, s32 place)
{
    remove_at(course_record_ram[course].times[list], place, 0.0f);
    remove_at(record_tables[course][list], place, nobody);
    if (course == selected_course()) remove_at(record_setters[list], place, nobody);
}

void remove_best_times(s32 owner)
{
    // The places are walked from last to first because a removal moves the later ones up. If
    // places 1 and 2 were both his, a forward walk would move the second into place 1 and pass it
    // by.
    for (u32 course = 0; course < record_tables.size(); ++course)
        for (s32 list = 0; list < ranked_lists; ++list)
            for (s32 place = ranked_places - 1; place >= 0; --place)
                if (record_tables[course][list][place] == owner) remove_best_time(s32(course), list, place);
    scan_all_paks_next();  // whom he kept out of the lists comes back into them
}

void sign_best_times(s32 setter, s32 owner)
{
    // Only the owners change; the times keep their places.
    for (s32 list = 0; list < ranked_lists; ++list)
        for (s32 place = 0; place < ranked_places; ++place)
            if (record_setters[list][place] == setter) record_tables[selected_course()][list][place] = owner;
}

void clear_best_times()
{
    // Zero is what insert_time takes for a free place.
    for (CourseRecord& record : course_record_ram)
        for (auto& times : record.times) std::ranges::fill(times, 0);
    for (auto& course : record_tables)
        for (auto& owners : course) std::ranges::fill(owners, nobody);
}

GAME_ROUTINE(0x800C734C, void, merge_save_best_times)(ProfileReference profile)
{
    const Ptr<ProfileRecords> own = records_of(profile);
    // The address of the profile's place is the key, and remove_profile_from_records must use the
    // same one.
    const s32 owner = s32(profile.address);
    for (u32 course = 0; own && course < record_tables.size(); ++course)
        for (s32 list = 0; list < ranked_lists; ++list) {
            // Those that are there already are its best.
            const std::span times = std::span(own->courses[course].times[list]);
            // With 60, 61 and 62 in the profile and two of its times in the list, only 62 is
            // tried. Without this, a repeated merge would enter the same times again.
            const auto known = std::ranges::count(record_tables[course][list], owner);
            for (const f32 time : times.subspan(std::size_t(known)))
                if (time > 0) insert_best_time(s32(course), list, time, owner);
        }
}

GAME_ROUTINE(0x80094A54, void, remove_profile_from_records)(ProfileReference profile)
{
    remove_best_times(s32(profile.address));
}

}
