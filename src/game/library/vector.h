// Vectors and matrices, as they lie in the game's records. Sums keep their order: ghosts drive by the last bit.
#pragma once

#include "guest/routine.h"

namespace game {

struct Vec2 {
    f32 x, y;
};

struct Vec3 {
    f32 x, y, z;

    Vec3& operator+=(const Vec3& v)
    {
        x += v.x, y += v.y, z += v.z;
        return *this;
    }
    Vec3& operator-=(const Vec3& v)
    {
        x -= v.x, y -= v.y, z -= v.z;
        return *this;
    }
    Vec3& operator*=(f32 factor)
    {
        x *= factor, y *= factor, z *= factor;
        return *this;
    }
    friend Vec3 operator+(Vec3 a, const Vec3& b) { return a += b; }
    friend Vec3 operator-(Vec3 a, const Vec3& b) { return a -= b; }
    friend Vec3 operator*(Vec3 v, f32 factor) { return v *= factor; }
};

inline f32 dot(const Vec3& a, const Vec3& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline Vec3 cross(const Vec3& a, const Vec3& b)
{
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// The axes of a body, given in the axes around it.
struct Mat3 {
    Vec3 right, up, forward;
};

inline constexpr Global<Vec3> zero_vector{0x801141B0};
inline constexpr Global<Vec3> side_of_vertical{0x801141C8};  // the right axis of what points straight up or down

extern Routine<f32(const Vec3& v)> vec3_length;
extern Routine<f32(f32 x, f32 y, f32 z)> vec3_length_xyz;
extern Routine<f32(const Vec3& v)> vec3_inverse_length;
extern Routine<void(const Vec3& from, Vec3& to)> vec3_normalize;
extern Routine<f32(Vec3& v)> vec3_normalize_in_place;  // returns the length it had; 0 for what is too short, which stays

// These return the length that it had. What has none points along x afterwards.
extern Routine<f32(Vec2& v)> vec2_normalize;
extern Routine<f32(Vec3& v)> normalize_vec3_default_x;

extern Routine<void(const Mat3& from, Mat3& to)> mat3_copy;
extern Routine<void(const Mat3& from, Mat3& to, f32 factor)> mat3_scale;
extern Routine<void(const Mat3& from, Mat3& to, f32 right, f32 up, f32 forward)> mat3_scale_rows;
extern Routine<void(const Vec3& direction, Mat3& matrix)> mat3_from_direction;

// The same way, told in the axes of a body, or in those around it.
extern Routine<void(const Vec3& v, Vec3& result, const Mat3& axes)> mat3_transform_vec3;            // out of these axes
extern Routine<void(const Vec3& v, Vec3& result, const Mat3& axes)> mat3_transpose_transform_vec3;  // into them
extern Routine<void(const Vec3& v, Vec3& result, const Mat3& axes)> mat3_transform_vec3_flip_x;     // out, in a mirrored world

inline Vec3 into_axes(const Vec3& v, const Mat3& axes)
{
    Vec3 result{};
    mat3_transpose_transform_vec3(v, result, axes);
    return result;
}

inline Vec3 out_of_axes(const Vec3& v, const Mat3& axes)
{
    Vec3 result{};
    mat3_transform_vec3(v, result, axes);
    return result;
}

}
