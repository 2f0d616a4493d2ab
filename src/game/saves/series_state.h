// The series of the series player's profile: how it begins, goes on, and is carried to another day in a code.
#pragma once

#include "game/core/series.h"
#include "game/text/text.h"

namespace game {

inline constexpr Global<u32[series_drivers]> series_points{0x8011176C};  // by place
inline constexpr Global<u32[series_kinds]> series_course_counts{0x80111784};
inline constexpr Global<u32[series_kinds]> series_fog_limits{0x80111794}, series_wind_limits{0x801117A4};
inline constexpr Global<u32[series_kinds]> series_first_stages{0x801117B4};
inline constexpr Global<s32[series_drivers][2 * series_courses]> series_ratings{0x801117C4};  // of the computer's drivers

s32 races_in_series(s32 kind);
s32 ranked_drivers();                // the others get no points
Ptr<SeriesRecord> current_series();  // null while the profile is not loaded

extern Routine<void(s32 kind)> reset_profile_record;  // begins a new one
extern Routine<void()> rebuild_series;                // drivers, races and standings, from the profile's record

// The places are those of the cars.
extern Routine<void(Ptr<u8> places, f32 seconds)> record_series_race;

constexpr s32 series_code_length = 20;
extern Routine<void(Text code)> make_series_code;
extern Routine<s32(Text code)> decode_record_code;  // goes on with its series; 0 when it is no such code

}
