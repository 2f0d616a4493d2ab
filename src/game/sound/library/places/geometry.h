// From the world to what a listener hears as right, up and ahead.
#pragma once

#include "game/library/vector.h"

namespace game::synth {

struct Transform {
    Vec3 rows[3];
    Vec3 translation;
};

Vec3 transform_point_3x4(const Transform& transform, const Vec3& point);
Transform invert_matrix_3x4(const Transform& transform);

}
