// How the series stands that is being driven.
#pragma once

#include "guest/routine.h"

namespace game {

constexpr s32 series_courses = 6;  // each can be driven both ways
constexpr s32 most_series_races = 24;

struct SeriesEntry {
    Small<u8> car_choice;
    Small<u8> standing;  // 0 leads
    Small<u16> points;
    Small<u8> places[most_series_races], points_won[most_series_races];
    Small<s16> rating[2 * series_courses];  // how well a computer driver knows each course
};
static_assert(sizeof(SeriesEntry) == 76);

inline constexpr Global<SeriesEntry[6]> series_entries{0x80154450};  // the players come first
inline constexpr Global<s8> series_race_number{0x80154628};
inline constexpr Global<u8> series_player{0x801543D4};  // whose series it is

}
