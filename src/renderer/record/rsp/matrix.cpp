/*
 * Does the matrix arithmetic for points as rows: products, inverses, the console's 16.16
 * fixed-point form, and the splitting of a projection into camera and lens. The functions keep no
 * state. Translations stand in the last row, and the last column makes w, which the formulas for
 * decompose and for the near and far planes rest on.
 */
#include "renderer/record/rsp/matrix.h"

#include <algorithm>
#include <cmath>

namespace Vantor {

Matrix operator*(const Matrix& a, const Matrix& b)
{
    Matrix result;
    for (std::size_t row = 0; row < 4; ++row)
        for (std::size_t i = 0; i < 4; ++i)
            for (std::size_t column = 0; column < 4; ++column) result[row][column] += a[row][i] * b[i][column];
    return result;
}

// Of the matrix without one row and one column, with the sign of that place.
static f32 cofactor(const Matrix& m, std::size_t row, std::size_t column)
{
    // Indices wrap round instead of skipping the row and column. Rotating three rows or columns is
    // an even permutation, so the determinant keeps its sign.
    const auto at = [&](std::size_t i, std::size_t j) { return m[(row + i) % 4][(column + j) % 4]; };
    const f32 determinant = at(1, 1) * (at(2, 2) * at(3, 3) - at(2, 3) * at(3, 2)) -
                            at(1, 2) * (at(2, 1) * at(3, 3) - at(2, 3) * at(3, 1)) +
                            at(1, 3) * (at(2, 1) * at(3, 2) - at(2, 2) * at(3, 1));
    return (row + column) % 2 ? -determinant : determinant;
}

Matrix inverse(const Matrix& matrix)
{
    Matrix result;
    // Cofactors are stored transposed, as the adjugate.
    for (std::size_t row = 0; row < 4; ++row)
        for (std::size_t column = 0; column < 4; ++column) result[column][row] = cofactor(matrix, row, column);
    f32 determinant = 0;
    // Expands along the first row; the cofactors must still be unscaled here.
    for (std::size_t i = 0; i < 4; ++i) determinant += matrix[0][i] * result[i][0];
    const f32 factor = 1 / determinant;
    for (Float4& row : result.rows)
        for (f32& element : row) element *= factor;
    return result;
}

constexpr f32 one = 0x10000;

Matrix readFixedMatrix(const FixedMatrix& matrix)
{
    Matrix result;
    for (std::size_t row = 0; row < 4; ++row)
        for (std::size_t column = 0; column < 4; ++column) {
            const s32 integer = matrix.integers[row][column], fraction = matrix.fractions[row][column];
            // The whole part is rounded down and the fraction added: -2 and 0x8000 give -1.5.
            result[row][column] = f32(integer << 16 | fraction) / one;
        }
    return result;
}

void setMatrixInteger(f32& element, u32 integer)
{
    // Keeps the low 16 bits: 1.5 is 0x18000, and a whole part of 3 makes it 3.5.
    element = f32(s32(integer << 16 | (u32(guest::truncate(element * one)) & 0xFFFF))) / one;
}

void setMatrixFraction(f32& element, u32 fraction)
{
    // Keeps the whole part: 1.5 with a fraction of 0x4000 becomes 1.25.
    element = f32(s32((u32(guest::truncate(element * one)) & 0xFFFF0000) | (fraction & 0xFFFF))) / one;
}

namespace Matrix4 {

// Taken apart as camera times lens: the lens scales x and y, maps the depth and looks along -z.
ViewAndProjection decompose(const Matrix& p)
{
    Matrix view = identity, lens = identity;
    lens[2][3] = -1;
    lens[3][3] = 0;
    // The lens makes w = -z, so the camera's z column is the negated w column.
    for (std::size_t i = 0; i < 4; ++i) view[i][2] = -p[i][3];

    // Any of the three rows would give the depth scale; the largest divisor loses least precision.
    std::size_t largest = 0;
    for (std::size_t i = 1; i < 3; ++i)
        if (std::abs(view[i][2]) > std::abs(view[largest][2])) largest = i;
    lens[2][2] = p[largest][2] / view[largest][2];
    // What the depth scale leaves of the last row is the lens's depth offset.
    lens[3][2] = p[3][2] - lens[2][2] * view[3][2];

    for (std::size_t axis = 0; axis < 2; ++axis) {
        // A camera axis has length 1, so the column's length is the lens's scale.
        lens[axis][axis] = std::sqrt(p[0][axis] * p[0][axis] + p[1][axis] * p[1][axis] + p[2][axis] * p[2][axis]);
        for (std::size_t i = 0; i < 4; ++i) view[i][axis] = p[i][axis] / lens[axis][axis];
    }

    // A column of zeros divides 0 by 0. The projection then stays whole, with identity as its
    // camera.
    for (const Matrix& part : {view, lens})
        for (const Float4& row : part.rows)
            if (std::any_of(row.begin(), row.end(), [](f32 element) { return std::isnan(element); })) return {identity, p};
    return {view, lens};
}

// Neither a plain perspective, which has 0 there, nor a plain orthographic projection, which has 1.
bool needsDecompose(const Matrix& projection)
{
    return std::abs(projection[3][3]) >= 1e-6f && std::abs(1 - projection[3][3]) >= 1e-6f;
}

bool isAffine(const Matrix& matrix) { return matrix[0][3] == 0 && matrix[1][3] == 0 && matrix[2][3] == 0 && matrix[3][3] == 1; }

f32 sumAbsDifference(const Matrix& a, const Matrix& b)
{
    f32 sum = 0;
    for (std::size_t row = 0; row < 4; ++row) {
        f32 rowSum = 0;
        for (std::size_t column = 0; column < 4; ++column) rowSum += std::abs(a[row][column] - b[row][column]);
        sum += rowSum;
    }
    return sum;
}

Matrix lerp(const Matrix& a, const Matrix& b, f32 weight)
{
    Matrix result = a;
    for (std::size_t row = 0; row < 4; ++row)
        for (std::size_t column = 0; column < 4; ++column) result[row][column] += (b[row][column] - a[row][column]) * weight;
    return result;
}

Matrix translation(f32 x, f32 y, f32 z)
{
    Matrix result = identity;
    result[3] = {x, y, z, 1};
    return result;
}

// For row points, a quarter turn takes +y to -z.
Matrix rotationX(f32 angle)
{
    const f32 cosine = std::cos(angle), sine = std::sin(angle);
    return {{{{1, 0, 0, 0}, {0, cosine, -sine, 0}, {0, sine, cosine, 0}, {0, 0, 0, 1}}}};
}

// A quarter turn takes +x to +z.
Matrix rotationY(f32 angle)
{
    const f32 cosine = std::cos(angle), sine = std::sin(angle);
    return {{{{cosine, 0, sine, 0}, {0, 1, 0, 0}, {-sine, 0, cosine, 0}, {0, 0, 0, 1}}}};
}

}

// Solves z = -w for the distance. Planes at 10 and 100 give about 22.22 / 2.222 = 10 here, and
// 22.22 / 0.222 = 100 for z = w below.
f32 projectionNear(const Matrix& p) { return std::max(std::abs((p[3][2] + p[3][3]) / (p[2][2] + p[2][3])), 1e-5f); }
f32 projectionFar(const Matrix& p) { return std::max(std::abs((p[3][2] - p[3][3]) / (p[2][2] - p[2][3])), 1e-4f); }
// Equal w and y scales give 2 * atan(1), or 90 degrees.
f32 projectionFovY(const Matrix& p) { return std::max(2 * std::atan(std::abs(p[2][3] / p[1][1])), 0.01f); }

}
