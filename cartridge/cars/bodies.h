// The models of a car: its shell with all that is fitted to it, in daylight.
#pragma once

#include "cartridge/cars/shell.h"

namespace cartridge {

Mesh car_body(const Style& style, Distance distance);
Mesh car_bonnet(const Style& style);  // as its driver sees it
Mesh car_wreck();

// The painted faces that look up, for an image that is laid over the car with its nose at the top.
constexpr u16 skin_width = 32, skin_length = 64;
Mesh car_skin(const Style& style);

}
