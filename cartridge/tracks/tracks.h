// The tracks of the demonstration, as they were planned.
#pragma once

#include "cartridge/tracks/course.h"

#include <string_view>

namespace cartridge {

enum class Layout : u8 {
    Circuit,   // a road between verges and barriers
    Causeway,  // a road high above the water, with nothing beside it
    Square,    // a walled place, whose course is only a ring on which cars start and come back
};

enum class Region : u8 { City, Farmland, Forest, Desert, Sea };
enum class Light : u8 { Day, Evening };

// Something solid on a square. Where its top is smaller than its foot, the sides are ramps.
struct Mound {
    f32 x, z, heading;
    f32 width, length;
    f32 top_width, top_length;
    f32 left_height, right_height;
};

struct Track {
    u32 number;
    std::string_view name;
    Layout layout;
    Region region;
    Light light;
    Course course;
    f32 half_side = 0;  // of a square
    std::vector<Mound> mounds = {};
};

const std::vector<Track>& tracks();

}
