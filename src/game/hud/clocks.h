// The times on the race screen: of the race, of the last lap, and what is left.
#pragma once

#include "game/text/panels.h"

namespace game {

extern Routine<UpdateElement> draw_hud_race_clock, draw_hud_lap_time, draw_hud_time_remaining;
extern Routine<UpdateElement> draw_hud_race_clock_box;  // its detail is for_one_view or for_more_views
extern Routine<UpdateElement> draw_hud_lap_time_box;    // its detail is its view

inline constexpr Global<Rgba[4]> lap_box_colours{0x80116188};  // by view

inline constexpr Global<s32> time_warning_second{0x801161B8};  // at which the next warning sounds
constexpr s32 first_time_warning = 30;

}
