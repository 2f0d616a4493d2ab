// The best that was driven since the console was switched on, and by whom.
#pragma once

#include "guest/routine.h"

namespace game {

struct CourseRecord {
    GAP(0x00, 0x60)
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

// Of each course three lists of five. An owner is a profile, the number of a name, or -1 for nobody.
inline const Live<s32[12][3][5]> record_tables{0x80151690};
inline const Live<u8[20][13]> name_table{0x80151968};
inline const Live<u16[20]> name_ages{0x80151A78};

}
