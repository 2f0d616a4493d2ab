// What the menus show of a track.
#pragma once

#include "cartridge/tracks/tracks.h"

namespace cartridge {

// They begin with empty lines, where the screen's title lies over them.
Image picture_of(const Track& track);
Image finer_picture_of(const Track& track);
Image fog_over_picture();

Mesh model_of_square(const Track& track);  // about a hundred units wide

}
