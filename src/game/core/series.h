// How the series stands that is being driven.
#pragma once

#include "guest/routine.h"

namespace game {

constexpr s32 series_kinds = 4;
constexpr s32 series_courses = 6;  // each can be driven both ways
constexpr s32 most_series_races = 24;
constexpr s32 series_drivers = 6;

// What a profile keeps of its series. All below follows from it.
struct SeriesRecord {
    u32 checksum;
    Small<u8> in_progress;
    Small<u8> final_wrecks;
    Small<u8> restored;  // from a code, which doesn't know the places of the races before it
    Small<u8> stage;     // how hard the computer's drivers try
    Small<s8> kind, races_run;
    GAP(0x0A, 0x0C)
    u32 seed;
    f32 seconds;
    Small<u8> places[series_drivers][9];  // three bits for each race
    GAP(0x4A, 0x4C)
};

struct SeriesEntry {
    Small<u8> car_choice;
    Small<u8> standing;  // 0 leads
    Small<u16> points;
    Small<u8> places[most_series_races], points_won[most_series_races];
    Small<s16> rating[2 * series_courses];  // how well a computer driver knows each course
};
static_assert(sizeof(SeriesEntry) == 76);
constexpr u8 no_series_place = 6;

struct SeriesRace {
    Small<u8> track, variant, mirrored, fog, wind;
};

inline constexpr Global<SeriesEntry[series_drivers]> series_entries{0x80154450};  // the players come first
inline constexpr Global<SeriesRace[most_series_races]> series_races{0x801543D8};  // known up to the one that is driven
inline constexpr Global<s8> series_race_number{0x80154628}, series_length{0x80154640};
inline constexpr Global<u8> series_player{0x801543D4};  // whose series it is

}
