// What each view tells of its car: speed, gear, the engine's turns, and the way that it has come.
#pragma once

#include "game/text/elements.h"
#include "game/text/text.h"

namespace game {

extern Routine<UpdateElement> draw_hud_speed, draw_hud_gear;

// An element's detail has two halves of four bits, the lower first.
extern Routine<UpdateElement> update_hud_speed_panel;   // its view; for_one_view, for_more_views or 0
extern Routine<UpdateElement> update_hud_gauge;         // 0 for the frame, 1 for what fills it; its view
extern Routine<UpdateElement> draw_hud_odometer_digit;  // its drum, from the left; its view

inline constexpr Global<f32> miles_an_hour_per_speed{0x801245AC}, kilometres_per_mile{0x801245B0};
inline constexpr Global<f32[2]> gauge_factors{0x801245A4};  // together one over the turns that fill it
constexpr Text gauge_for_two_views{0x80120D9C}, gauge_for_more_views{0x80120DAC};

inline constexpr Global<f32> miles_per_kilometre{0x801248B4};
inline constexpr Global<f32> hundred_miles{0x801248B8}, ten_miles_for_hundreds{0x801248BC}, ten_miles{0x801248C0};  // in feet

}
