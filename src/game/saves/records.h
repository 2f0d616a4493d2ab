// The best that was driven since the console was switched on, and by whom.
#pragma once

#include "game/core/profiles.h"

namespace game {

constexpr s32 ranked_lists = 3, ranked_places = 5;

struct CourseRecord {
    u32 checksum;
    f32 times[ranked_lists][ranked_places];  // the best first; 0 for none
    GAP(0x40, 0x60)
};
struct TrickRecord {
    GAP(0x00, 0x40)
};
struct ObstacleRecord {
    GAP(0x00, 0x18)
};
struct BattleRecord {
    GAP(0x00, 0x0C)
};
struct SeriesRecord {
    GAP(0x00, 0x1C)
};

inline const Live<CourseRecord[12]> course_record_ram{0x80150F88};
inline const Live<TrickRecord[4]> trick_record_ram{0x80151410};
inline const Live<BattleRecord[8]> battle_record_ram{0x80151578};
inline const Live<ObstacleRecord[1]> obstacle_record_ram{0x801515F8};
inline const Live<SeriesRecord[4]> series_record_ram{0x80151618};

// Who drove these times: a profile, the number of a name, or -1 for nobody.
inline const Live<s32[12][ranked_lists][ranked_places]> record_tables{0x80151690};
inline const Live<u8[20][13]> name_table{0x80151968};
inline const Live<u16[20]> name_ages{0x80151A78};
inline constexpr Global<s8[3][5]> record_setters{0x80151AC0};  // the players who have set them in this race; -1 for none

extern Routine<void()> update_award_tables;                 // what the players have earned
extern Routine<s32(s32 track)> any_player_record_flag_set;  // whether one of them may drive there

extern Routine<void(ProfileReference profile)> remove_profile_from_records;
extern Routine<void(Ptr<void> note)> remove_profile_by_key;  // forgets the profile or the ghost that a note holds

}
