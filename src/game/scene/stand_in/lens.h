// How a view turns what lies before its camera into places on the screen.
#pragma once

#include "game/library/matrices.h"
#include "game/library/vector.h"
#include "game/scene/viewports.h"

namespace game {

struct Lens {
    f32 across, upwards;  // half views for each unit at a depth of 1; across is negative in a mirrored world

    explicit Lens(const Viewport& viewport);
    Mat4 projection(f32 near, f32 far) const;
};

}
