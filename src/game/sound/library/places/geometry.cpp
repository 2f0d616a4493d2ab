/*
 * Moves points through a transform of three rows and a translation, and inverts such transforms.
 */
#include "game/sound/library/places/geometry.h"

namespace game::synth {

Vec3 transform_point_3x4(const Transform& transform, const Vec3& point)
{
    const auto& [x, y, z] = transform.rows;
    return Vec3{dot(x, point), dot(y, point), dot(z, point)} + transform.translation;
}

Transform invert_matrix_3x4(const Transform& transform)
{
    const auto& [x, y, z] = transform.rows;
    // The determinant, which must not be 0.
    const f32 factor = 1 / dot(x, cross(y, z));
    const Vec3 a = cross(y, z) * factor, b = cross(z, x) * factor, c = cross(x, y) * factor;
    Transform inverse{{{a.x, b.x, c.x}, {a.y, b.y, c.y}, {a.z, b.z, c.z}}, {}};
    // Needs the translation still at zero. Doubling and adding 6 becomes halving and subtracting
    // 3.
    inverse.translation = transform_point_3x4(inverse, transform.translation * -1);
    return inverse;
}

}
