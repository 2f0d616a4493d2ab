// The game's name, as the launcher shows it.
#pragma once

#include "cartridge/models/images.h"

#include <span>

namespace cartridge {

struct Spot {
    f32 x, y;
};
bool is_within(std::initializer_list<Spot> corners, f32 x, f32 y);

// Over what lies behind it. It is 580 wide and 150 high, and places count from the middle of its upper edge.
Colour with_logo(const Colour& behind, f32 x, f32 y);

}
