// Places and directions.
#pragma once

#include "renderer/record/rsp/matrix.h"

#include <algorithm>
#include <cmath>

namespace Vantor {

// Small vector arithmetic for comparing and blending places, directions and matrices, with a box
// that grows around points. The operators build their results through makeVector, and the other
// helpers rest on them. Matrices hold their axes in the first three rows and their position in the
// fourth.
template <std::size_t size> using Vector = std::array<f32, size>;

// Without a loop, which would keep the compiler from leaving the elements in registers.
template <std::size_t size> inline Vector<size> makeVector(const auto& element)
{
    // The index sequence unfolds into element(0), element(1) and so on, one call for each element.
    return [&]<std::size_t... i>(std::index_sequence<i...>) {
        return Vector<size>{element(i)...};
    }(std::make_index_sequence<size>());
}

template <std::size_t size> inline Vector<size> operator+(const Vector<size>& a, const Vector<size>& b)
{
    return makeVector<size>([&](std::size_t i) { return a[i] + b[i]; });
}
template <std::size_t size> inline Vector<size> operator-(const Vector<size>& a, const Vector<size>& b)
{
    return makeVector<size>([&](std::size_t i) { return a[i] - b[i]; });
}
template <std::size_t size> inline Vector<size> operator*(const Vector<size>& vector, f32 factor)
{
    return makeVector<size>([&](std::size_t i) { return vector[i] * factor; });
}

inline f32 dot(const Float2& a, const Float2& b) { return a[0] * b[0] + a[1] * b[1]; }
inline f32 dot(const Float3& a, const Float3& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
inline f32 dot(const Float4& a, const Float4& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2] + a[3] * b[3]; }
template <std::size_t size> inline f32 length(const Vector<size>& vector) { return std::sqrt(dot(vector, vector)); }
// The vector must not be zero: its length would give 0 times infinity, which is NaN.
template <std::size_t size> inline Vector<size> normalized(const Vector<size>& vector) { return vector * (1 / length(vector)); }
template <std::size_t size> inline Vector<size> lerp(const Vector<size>& a, const Vector<size>& b, f32 weight)
{
    // Rounding can make the result at weight 1 differ slightly from b.
    return a + (b - a) * weight;
}
template <std::size_t size> bool isFinite(const Vector<size>& vector)
{
    return std::ranges::all_of(vector, [](f32 element) { return std::isfinite(element); });
}

// Spares the root where distances are only compared. Limits must then be squared too.
inline f32 squaredDistance(const Float3& a, const Float3& b) { return dot(a - b, a - b); }
inline Float3 cross(const Float3& a, const Float3& b)
{
    return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}

// The box around some points.
struct Bounds {
    // Starts inside out, so the first point sets both corners. Until then the size is negative
    // infinity. high is made from low and has to be declared after it.
    Float3 low{INFINITY, INFINITY, INFINITY}, high = low * -1;

    void include(const Float3& point)
    {
        for (std::size_t axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], point[axis]);
            high[axis] = std::max(high[axis], point[axis]);
        }
    }
    Float3 size() const { return high - low; }
    std::size_t longestAxis() const
    {
        const Float3 sides = size();
        // Of equal sides the first one wins, so a box around a single point gives axis 0.
        return std::size_t(std::ranges::max_element(sides) - sides.begin());
    }
};

inline Float3 xyz(const Float4& vector) { return {vector[0], vector[1], vector[2]}; }
inline Float3 positionOf(const Matrix& matrix) { return xyz(matrix[3]); }
// The determinant of the three axes: 1 for the identity, -1 with one axis turned round, and 0 when
// they lie in a plane.
inline f32 volumeOf(const Matrix& matrix) { return dot(xyz(matrix[0]), cross(xyz(matrix[1]), xyz(matrix[2]))); }  // signed
inline bool isFinite(const Matrix& matrix) { return std::ranges::all_of(matrix.rows, isFinite<4>); }
// Judged by the outcome: an inverse with an infinite or NaN element counts as none.
inline bool isInvertible(const Matrix& matrix) { return isFinite(inverse(matrix)); }

}
