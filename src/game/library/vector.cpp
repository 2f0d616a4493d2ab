#include "game/library/vector.h"

#include <algorithm>
#include <cmath>

namespace game {

constexpr Global<f32> smallest_square{0x80123884};
constexpr Global<f32> smallest_squared_length{0x80123888};
constexpr Global<f32> smallest_length{0x8012394C};

constexpr Global<f32> shortest_side{0x8012388C};

extern Routine<f32(f32 square)> inverse_sqrt_clamped;

GAME_ROUTINE(0x8008B3C8, f32, vec3_length)(const Vec3& v) { return std::sqrt(dot(v, v)); }
GAME_ROUTINE(0x8008E098, f32, vec3_length_xyz)(f32 x, f32 y, f32 z) { return vec3_length({x, y, z}); }

GAME_ROUTINE(0x8008B3F4, f32, inverse_sqrt_clamped)(f32 square)
{
    return 1 / std::sqrt(std::max<f32>(square, smallest_square));
}

GAME_ROUTINE(0x8008B424, f32, vec3_inverse_length)(const Vec3& v)
{
    return 1 / std::sqrt(std::max<f32>(dot(v, v), smallest_squared_length));
}

GAME_ROUTINE(0x8008B474, void, vec3_normalize)(const Vec3& from, Vec3& to) { to = from * vec3_inverse_length(from); }

GAME_ROUTINE(0x8008E0B8, f32, vec3_normalize_in_place)(Vec3& v)
{
    const f32 length = vec3_length(v);
    if (smallest_length >= length) return 0;
    v *= 1 / length;
    return length;
}

GAME_ROUTINE(0x800BDD90, f32, vec2_normalize)(Vec2& v)
{
    const f32 length = std::sqrt(v.x * v.x + v.y * v.y);
    v = length == 0 ? Vec2{1, 0} : Vec2{v.x * (1 / length), v.y * (1 / length)};
    return length;
}

GAME_ROUTINE(0x80098A54, f32, normalize_vec3_default_x)(Vec3& v)
{
    const f32 length = std::sqrt(dot(v, v));
    v = length == 0 ? Vec3{1, 0, 0} : v * (1 / length);
    return length;
}

GAME_ROUTINE(0x8008D6B0, void, mat3_copy)(const Mat3& from, Mat3& to) { to = from; }

GAME_ROUTINE(0x8008B32C, void, mat3_scale)(const Mat3& from, Mat3& to, f32 factor)
{
    to = {from.right * factor, from.up * factor, from.forward * factor};
}

GAME_ROUTINE(0x8008B4C4, void, mat3_from_direction)(const Vec3& direction, Mat3& matrix)
{
    Vec3 forward{};
    vec3_normalize(direction, forward);
    Vec3 side{direction.z, 0, -direction.x};
    const f32 length = vec3_length(side);
    if (shortest_side >= length) side = side_of_vertical;
    else side *= 1 / length;
    const Vec3 up = cross(forward, side);
    matrix = {cross(up, forward), up, forward};
}

GAME_ROUTINE(0x8008C544, void, mat3_transform_vec3_flip_x)(const Vec3& v, Vec3& result, const Mat3& axes)
{
    const auto& [right, up, forward] = axes;
    result = {
        v.x * right.x - v.y * up.x - v.z * forward.x,
        v.y * up.y + -v.x * right.y + v.z * forward.y,
        v.y * up.z + -v.x * right.z + v.z * forward.z,
    };
}

GAME_ROUTINE(0x800FD754, void, mat3_scale_rows)(const Mat3& from, Mat3& to, f32 right, f32 up, f32 forward)
{
    to = {from.right * right, from.up * up, from.forward * forward};
}

}
