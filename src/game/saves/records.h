// What was achieved on each track and in each series. Every profile has these records of its own; a second set sums up all that
// was driven since the console was switched on, and knows by whom.
#pragma once

#include "game/core/profiles.h"
#include "game/core/race_rules.h"
#include "game/core/series.h"

#include <algorithm>

namespace game {

constexpr s32 ranked_lists = 3, ranked_places = 5;
constexpr s32 best_laps = 0, best_average_laps = 1, best_ghost_races = 2;  // the lists
constexpr s32 podium_places = 3;

struct CourseRecord {
    u32 checksum;
    f32 times[ranked_lists][ranked_places];  // the best first; 0 for none
    f32 seconds;                             // of all laps
    Small<u16> laps, races;
    Small<u16> podiums[podium_places];
    Small<u16> resets;
    Small<u16> deadly_races, deadly_races_survived;  // in which wrecks were final
    Small<u16> ghost_races;
    GAP(0x56, 0x58)
    u32 distance;  // in tenths of a mile
    Small<u16> coins;
    GAP(0x5E, 0x60)
};

struct TrickRecord {
    u32 checksum;
    u32 best_combo, best_score_per_minute;
    u32 score;
    Small<u16> minutes, resets;
    u32 tricks[10];  // by kind
    Small<u16> coins;
    GAP(0x3E, 0x40)
};

struct ObstacleRecord {
    u32 checksum;
    f32 best_time;  // 0 for none
    f32 seconds;
    Small<u16> races, finishes, resets;
    Small<u16> deadly_races, deadly_races_survived;
    GAP(0x16, 0x18)
};

struct BattleRecord {
    u32 checksum;
    Small<u16> battles, wins, kills, deaths;
};

// Of the series that were driven to their end.
struct SeriesResultRecord {
    u32 checksum;
    Small<u16> completed;
    Small<u16> podiums[podium_places];
    Small<u16> deadly_series, deadly_podiums;
    Small<s16> best_points;
    GAP(0x12, 0x14)
    f32 best_time;  // 0 for none
    u32 points;
};

// As they stand in a profile's data.
struct ProfileRecords {
    CourseRecord courses[2 * circuits];
    TrickRecord tricks[obstacle_track - first_trick_track];
    BattleRecord battles[first_trick_track - first_battle_track];
    ObstacleRecord obstacles;
    SeriesResultRecord series_results[series_kinds];
    SeriesRecord series;
};
constexpr u32 profile_records_place = 0x8C;
static_assert(profile_records_place + sizeof(ProfileRecords) == 0x740);

// Null while the profile is not loaded.
inline Ptr<ProfileRecords> records_of(ProfileReference profile)
{
    const Ptr<u8> block = block_of(profile);
    return block ? (block + profile_records_place).as<ProfileRecords>() : nullptr;
}

// Which course record belongs to the selected track. Those of the tracks that are driven backwards come last.
inline s32 selected_course() { return selected_track + (track_variant ? circuits : 0); }

inline const Live<CourseRecord[12]> course_record_ram{0x80150F88};
inline const Live<TrickRecord[4]> trick_record_ram{0x80151410};
inline const Live<BattleRecord[8]> battle_record_ram{0x80151578};
inline const Live<ObstacleRecord[1]> obstacle_record_ram{0x801515F8};
inline const Live<SeriesResultRecord[series_kinds]> series_record_ram{0x80151618};

// Who drove these times: a profile, the number of a name, or nobody.
constexpr s32 nobody = -1, most_names = 20;
inline const Live<s32[12][ranked_lists][ranked_places]> record_tables{0x80151690};
inline const Live<u8[most_names][13]> name_table{0x80151968};
inline const Live<u16[most_names]> name_ages{0x80151A78};
inline constexpr Global<s8[3][5]> record_setters{0x80151AC0};  // the players who have set them in this race; -1 for none

// A ranked list takes a thing at its place, and loses its last one.
template <class T> void insert_at(T (&list)[ranked_places], s32 place, auto value)
{
    std::copy_backward(list + place, list + ranked_places - 1, list + ranked_places);
    list[place] = value;
}

template <class T> void remove_at(T (&list)[ranked_places], s32 place, auto last)
{
    std::copy(list + place + 1, list + ranked_places, list + place);
    list[ranked_places - 1] = last;
}

// Tells at which place the time stands now, or `ranked_places` if it is too slow.
s32 insert_time(f32 (&times)[ranked_places], f32 time);

// Only these change the best times of the second set, so that each keeps its owner, and the player who has set it.
void insert_best_time(s32 course, s32 list, f32 time, s32 owner, s32 setter = nobody);
void remove_best_times(s32 owner);
void sign_best_times(s32 setter, s32 owner);  // those of this race
void clear_best_times();

// Add a profile's records to the second set: its counts, and those of its best times that are not there yet. One that is not
// loaded adds nothing.
extern Routine<void(ProfileReference profile)> accumulate_profile_stats, merge_save_best_times;
extern Routine<void(ProfileReference profile)> remove_profile_from_records;
extern Routine<void()> reset_menu_state_tables;  // the counts, to be summed up anew

}
