// The sheet metal and glass of a car, lofted from sections along it. Only its right half is built.
#pragma once

#include "cartridge/cars/finishes.h"
#include "cartridge/cars/styles.h"

namespace cartridge {

constexpr f32 nose_end = 7, tail_end = -6.875f, floor_height = -0.6875f;
constexpr f32 nose_floor = -0.5f, tail_floor = -0.1875f;  // it rises there, so that one sees the tyres

struct Stretch {
    f32 from, to;  // along the car
    bool holds(f32 z) const { return z > from && z < to; }
};
constexpr Stretch whole_car{tail_end, nose_end};

enum class Distance { Near, Middle, Far };

f32 shoulder_height(const Style& style, f32 z);
f32 deck_height(const Style& style, f32 z);  // in the middle

// Along the well its deck is dark: there are seats, a load bed or a dashboard.
Mesh half_hull(const Style& style, Distance distance, const Stretch& built, const Stretch& well);
Mesh half_cabin(const Style& style, Distance distance);

}
