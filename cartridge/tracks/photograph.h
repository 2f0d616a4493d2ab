// Pictures of a track, taken of its own scenery.
#pragma once

#include "cartridge/tracks/scenery.h"

namespace cartridge {

struct Camera {
    Vec3 position, target;
    f32 lens = 1;  // how much wider than half the picture its distance is
};

// The colours of its pixels, row by row.
struct Photograph {
    s32 width, height;
    std::vector<Colour> pixels;

    Photograph(const Scenery& scenery, const Camera& camera, s32 width, s32 height);

    const Colour& at(s32 x, s32 y) const { return pixels[std::size_t(y * width + x)]; }
};

}
