#include "game/library/matrices.h"

#include "game/library/maths.h"
#include "game/library/vector.h"

#include <algorithm>

namespace game {

constexpr Global<f64> radians_per_degree{0x8002D7F0};

static void multiply(Mat4& matrix, f32 factor)
{
    for (auto& row : matrix.rows)
        for (f32& element : row) element *= factor;
}

GAME_ROUTINE(0x800091E0, void, mtxf_to_fixed)(const Mat4& from, FixedMat4& to)
{
    for (s32 i = 0; i < 8; ++i) {
        const f32* const pair = &from.rows[i / 2][i % 2 * 2];
        const u32 one = u32(truncate(65536.0f * pair[0])), other = u32(truncate(65536.0f * pair[1]));
        to.whole[i] = (one & 0xFFFF0000) | other >> 16;
        to.fractions[i] = one << 16 | (other & 0xFFFF);
    }
}

GAME_ROUTINE(0x800092E0, void, mtx_fixed_to_float)(Mat4& to, const FixedMat4& from)
{
    for (s32 i = 0; i < 8; ++i) {
        f32* const pair = &to.rows[i / 2][i % 2 * 2];
        pair[0] = f32(s32((from.whole[i] & 0xFFFF0000) | from.fractions[i] >> 16)) * 0x1p-16f;
        pair[1] = f32(s32(from.whole[i] << 16 | (from.fractions[i] & 0xFFFF))) * 0x1p-16f;
    }
}

GAME_ROUTINE(0x80009394, void, mtxf_identity)(Mat4& matrix)
{
    matrix = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
}

GAME_ROUTINE(0x80008A60, void, mtxf_ortho)
(Mat4& matrix, f32 left, f32 right, f32 bottom, f32 top, f32 near, f32 far, f32 scale)
{
    const f32 width = right - left, height = top - bottom, depth = far - near;
    matrix = {{
        {2 / width, 0, 0, 0},
        {0, 2 / height, 0, 0},
        {0, 0, -2 / depth, 0},
        {-(left + right) / width, -(top + bottom) / height, -(far + near) / depth, 1},
    }};
    multiply(matrix, scale);
}

static u16 normalisation_of(f32 range)
{
    if (range <= 2) return 0xFFFF;
    return std::max<u16>(u16(truncate(131072.0 / range)), 1);
}

GAME_ROUTINE(0x80008C20, void, mtxf_perspective)
(Mat4& matrix, Ptr<u16> normalisation, f32 height, f32 aspect, f32 near, f32 far, f32 scale)
{
    const f32 half_height = f32(height * radians_per_degree) * 0.5f;
    const f32 cotangent = game_cosf(half_height) / game_sinf(half_height);
    matrix = {{
        {cotangent / aspect, 0, 0, 0},
        {0, cotangent, 0, 0},
        {0, 0, (near + far) / (near - far), -1},
        {0, 0, 2 * near * far / (near - far), 0},
    }};
    multiply(matrix, scale);
    if (normalisation) *normalisation = normalisation_of(near + far);
}

static void give_length(Vec3& v, f64 length) { v *= f32(length / game_sqrtf(dot(v, v))); }

GAME_ROUTINE(0x80008EB0, void, mtxf_look_at)
(Mat4& matrix, f32 eye_x, f32 eye_y, f32 eye_z, f32 target_x, f32 target_y, f32 target_z, f32 up_x, f32 up_y, f32 up_z)
{
    const Vec3 eye{eye_x, eye_y, eye_z};
    Vec3 back = Vec3{target_x, target_y, target_z} - eye;
    give_length(back, -1);
    Vec3 right = cross({up_x, up_y, up_z}, back);
    give_length(right, 1);
    Vec3 up = cross(back, right);
    give_length(up, 1);
    matrix = {{
        {right.x, up.x, back.x, 0},
        {right.y, up.y, back.y, 0},
        {right.z, up.z, back.z, 0},
        {-dot(eye, right), -dot(eye, up), -dot(eye, back), 1},
    }};
}

template <class... Values>
static void build(const Routine<void(Mat4&, Values...)>& builder, FixedMat4& matrix, std::type_identity_t<Values>... values)
{
    Mat4 built{};
    builder(built, values...);
    mtxf_to_fixed(built, matrix);
}

GAME_ROUTINE(0x8000941C, void, mtx_identity)(FixedMat4& matrix) { build(mtxf_identity, matrix); }

GAME_ROUTINE(0x80008BB4, void, mtx_ortho)
(FixedMat4& matrix, f32 left, f32 right, f32 bottom, f32 top, f32 near, f32 far, f32 scale)
{
    build(mtxf_ortho, matrix, left, right, bottom, top, near, far, scale);
}

GAME_ROUTINE(0x80008E50, void, mtx_perspective)
(FixedMat4& matrix, Ptr<u16> normalisation, f32 height, f32 aspect, f32 near, f32 far, f32 scale)
{
    build(mtxf_perspective, matrix, normalisation, height, aspect, near, far, scale);
}

GAME_ROUTINE(0x80009168, void, mtx_look_at)
(FixedMat4& matrix, f32 eye_x, f32 eye_y, f32 eye_z, f32 target_x, f32 target_y, f32 target_z, f32 up_x, f32 up_y, f32 up_z)
{
    build(mtxf_look_at, matrix, eye_x, eye_y, eye_z, target_x, target_y, target_z, up_x, up_y, up_z);
}

}
