// Matrices as the console has them: a point is a row, so it stands on the left, and `a * b` does a first.
#pragma once

#include "renderer/record/rdram.h"
#include "renderer/shaders/parts/records.h"

namespace Vantor {

struct Matrix {
    std::array<Float4, 4> rows{};

    Float4& operator[](std::size_t row) { return rows[row]; }
    const Float4& operator[](std::size_t row) const { return rows[row]; }
    friend bool operator==(const Matrix&, const Matrix&) = default;
};
static_assert(sizeof(Matrix) == 64);

constexpr Matrix identity{{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}}};

Matrix operator*(const Matrix& a, const Matrix& b);
Matrix inverse(const Matrix& matrix);  // of a singular one: infinities or no numbers

inline Float4 transform(const Float3& point, const Matrix& matrix)
{
    Float4 result;
    for (std::size_t i = 0; i < 4; ++i)
        result[i] = point[0] * matrix[0][i] + point[1] * matrix[1][i] + point[2] * matrix[2][i] + matrix[3][i];
    return result;
}

inline Float3 rotate(const Float3& direction, const Matrix& matrix)
{
    Float3 result;
    for (std::size_t i = 0; i < 3; ++i)
        result[i] = direction[0] * matrix[0][i] + direction[1] * matrix[1][i] + direction[2] * matrix[2][i];
    return result;
}

// The console's own form: sixteen whole parts, then sixteen fractions.
struct FixedMatrix {
    Small<s16> integers[4][4];
    Small<u16> fractions[4][4];
};
static_assert(sizeof(FixedMatrix) == 64);

Matrix readFixedMatrix(const FixedMatrix& matrix);
void setMatrixInteger(f32& element, u32 integer);
void setMatrixFraction(f32& element, u32 fraction);

namespace Matrix4 {

// Games put the camera into the projection. Frames in between need the two apart.
struct ViewAndProjection {
    Matrix view, projection;
};
ViewAndProjection decompose(const Matrix& projection);
bool needsDecompose(const Matrix& projection);

bool isAffine(const Matrix& matrix);
f32 sumAbsDifference(const Matrix& a, const Matrix& b);
Matrix lerp(const Matrix& a, const Matrix& b, f32 weight);

Matrix translation(f32 x, f32 y, f32 z);
Matrix rotationX(f32 angle);
Matrix rotationY(f32 angle);

}

// Whether the camera looks along its z axis or against it.
f32 projectionNear(const Matrix& projection);
f32 projectionFar(const Matrix& projection);
f32 projectionFovY(const Matrix& projection);

}
