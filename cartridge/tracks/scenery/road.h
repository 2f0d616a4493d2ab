// What cars drive on and between, as it is seen.
#pragma once

#include "cartridge/tracks/scenery/land.h"

namespace cartridge {

// A mesh for each image.
struct Stretch {
    Mesh asphalt, trim, grass;
};

// A coarse one leaves out every second cut, but none of a jump.
Stretch stretch_of_road(const Track& track, const Land& land, s32 first_cut, s32 last_cut, bool is_coarse);
Stretch whole_square(const Track& track);

}
