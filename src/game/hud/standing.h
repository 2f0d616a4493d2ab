// How each view's car stands in the race: its position, its lap, and whether it drives the right way.
#pragma once

#include "game/text/panels.h"

namespace game {

extern Routine<UpdateElement> draw_hud_race_position, draw_hud_lap_counter, draw_hud_wrong_way;
extern Routine<UpdateElement> draw_hud_view_image;  // tells that a wreck ends the race; its detail is its view

inline constexpr Global<Rgba[4]> position_colours{0x80116168};  // by view
inline constexpr Global<f32> lowest_right_bearing{0x801248C4}, highest_right_bearing{0x801248C8};

}
