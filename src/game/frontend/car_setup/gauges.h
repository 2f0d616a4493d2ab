// What shows a value without words: the swatches of the paints, the gauges of the wheels, and the bars of the car's figures.
#pragma once

#include "game/frontend/car_setup/state.h"
#include "game/text/text.h"

namespace game::frontend::car_setup {

// While a plate has slid to between these, it stands on edge and nothing is seen on it.
struct EdgeOn {
    f32 from, to;
};

struct PlateLimits {
    EdgeOn swatches, gauges;
    f32 bright_gauges_above;
    f32 gauge_steps[2];  // of the front wheels, and of the rear
    f32 pulsing_from;
    EdgeOn labels;
};
inline constexpr Global<PlateLimits> plate_limits{0x803B97A0};

// A gauge's image has its frame and its filling one above the other, and below them both again for the chosen row.
// That of the bars has the filling and the frame of each figure.
constexpr s32 gauge_strips = 4, bar_strips = 8;
constexpr Text bar_image{0x803B85E8};
constexpr s32 figure_texts = 13;

// What tells the elements apart.
constexpr s32 swatch_detail(s32 player, Option paint) { return player | paint << 16; }
constexpr s32 gauge_detail(s32 player, Option wheels, bool is_filling) { return is_filling | player << 4 | wheels << 16; }
constexpr s32 bar_detail(s32 figure, bool is_filling) { return is_filling | figure << 4; }

extern Routine<UpdateElement> update_colour_swatch_element, update_option_gauge_element, update_stat_bar_element,
    draw_stat_bar_labels;

}
