// Vectors in and out of axes. Their twins only read their arguments and write the result.

#include "game/library/vector.h"

namespace game {

GAME_STAND_IN(0x8009E820, void, mat3_transform_vec3)(const Vec3& v, Vec3& result, const Mat3& axes)
{
    result = axes.right * v.x + axes.up * v.y + axes.forward * v.z;
}

GAME_STAND_IN(0x800A61B0, void, mat3_transpose_transform_vec3)(const Vec3& v, Vec3& result, const Mat3& axes)
{
    result = {dot(axes.right, v), dot(axes.up, v), dot(axes.forward, v)};
}

}
