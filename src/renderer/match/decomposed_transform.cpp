/*
 * Takes a matrix apart into scale, skew, rotation, translation and perspective, and multiplies
 * such parts together again. decomposeTransform peels lengths and shares off the three axes until
 * they stand at right angles, then reads a quaternion from what is left. composeTransform undoes
 * these steps in reverse, so the order and the signs in both must agree. turnedTowards and slerp
 * work on rotations gained this way.
 */
#include "renderer/match/decomposed_transform.h"

#include <limits>

namespace Vantor {

using Axes = std::array<Float3, 3>;

constexpr f32 epsilon = std::numeric_limits<f32>::epsilon();

// Starts from the quaternion's largest element, since the others are divided by it.
static Float4 rotationOf(const Axes& axes)
{
    const f32 trace = axes[0][0] + axes[1][1] + axes[2][2];
    // Each branch yields the quaternion multiplied by four times its largest element or one near
    // it, and normalized() drops that factor. Axes that aren't turned have a trace of 3, so {0, 0,
    // 0, 4} becomes {0, 0, 0, 1}.
    if (trace > 0)
        return normalized(Float4{axes[1][2] - axes[2][1], axes[2][0] - axes[0][2], axes[0][1] - axes[1][0], trace + 1});
    std::size_t i = axes[1][1] > axes[0][0];
    if (axes[2][2] > axes[i][i]) i = 2;
    const std::size_t j = (i + 1) % 3, k = (i + 2) % 3;
    Float4 rotation;
    rotation[i] = axes[i][i] - axes[j][j] - axes[k][k] + 1;
    rotation[j] = axes[i][j] + axes[j][i];
    rotation[k] = axes[i][k] + axes[k][i];
    rotation[3] = axes[j][k] - axes[k][j];
    return normalized(rotation);
}

static Axes axesOf(const Float4& rotation)
{
    const auto [x, y, z, w] = rotation;
    return {{{1 - 2 * (y * y + z * z), 2 * (x * y + w * z), 2 * (x * z - w * y)},
             {2 * (x * y - w * z), 1 - 2 * (x * x + z * z), 2 * (y * z + w * x)},
             {2 * (x * z + w * y), 2 * (y * z - w * x), 1 - 2 * (x * x + y * y)}}};
}

static Float4 perspectiveOf(Matrix matrix)
{
    const Float4 column{matrix[0][3], matrix[1][3], matrix[2][3], matrix[3][3]};
    if (std::ranges::all_of(xyz(column), [](f32 element) { return std::abs(element) < epsilon; })) return {0, 0, 0, 1};
    // Without its last column the matrix holds all but the perspective. The inverse of that, times
    // the old column, gives the factors from which composeTransform gets the column back.
    for (std::size_t row = 0; row < 4; ++row) matrix[row][3] = identity[row][3];
    const Matrix undone = inverse(matrix);
    return {dot(undone[0], column), dot(undone[1], column), dot(undone[2], column), dot(undone[3], column)};
}

// Takes from an axis what it has of another, and gives how much that was.
static f32 removeShare(Float3& axis, const Float3& other)
{
    const f32 share = dot(axis, other);
    axis = axis - other * share;
    return share;
}

static f32 removeLength(Float3& axis)
{
    const f32 size = length(axis);
    axis = axis * (1 / size);
    return size;
}

std::optional<DecomposedTransform> decomposeTransform(const Matrix& given)
{
    if (!isFinite(given) || given[3][3] < epsilon) return {};
    Matrix matrix = given;
    for (Float4& row : matrix.rows) row = row * (1 / given[3][3]);
    Axes axes{xyz(matrix[0]), xyz(matrix[1]), xyz(matrix[2])};
    auto& [x, y, z] = axes;
    const f32 volume = volumeOf(matrix);
    // Against its own size, since games scale their models down a lot.
    if (!(std::abs(volume) > epsilon * length(x) * length(y) * length(z))) return {};

    DecomposedTransform parts{.translation = positionOf(matrix), .perspective = perspectiveOf(matrix), .flipped = volume < 0};
    // The order counts: x must have length 1 before its share is taken from y, and y before its
    // share is taken from z. With x at (1, 0, 0), a y of (3, 4, 0) has a share of 3 and a height
    // of 4, so its skew is 0.75.
    const f32 width = removeLength(x), yAlongX = removeShare(y, x), height = removeLength(y);
    const f32 zAlongX = removeShare(z, x), zAlongY = removeShare(z, y), depth = removeLength(z);
    // A quaternion can't mirror. So a mirrored matrix has all three axes reversed, and the scale
    // takes the same sign, which cancels out in the product.
    const f32 sign = parts.flipped ? -1 : 1;
    parts.scale = Float3{width, height, depth} * sign;
    parts.skew = {zAlongY / depth, zAlongX / depth, yAlongX / height};
    parts.rotation = rotationOf({x * sign, y * sign, z * sign});
    return isFinite(parts.rotation) && isFinite(parts.skew) ? std::optional(parts) : std::nullopt;
}

Matrix composeTransform(const DecomposedTransform& parts)
{
    const auto [x, y, z] = axesOf(parts.rotation);
    const Float3 &scale = parts.scale, &skew = parts.skew;
    const auto row = [&](const Float3& start, f32 w) {
        return Float4{start[0], start[1], start[2], dot(start, xyz(parts.perspective)) + w * parts.perspective[3]};
    };
    return {{row(x * scale[0], 0), row((x * skew[2] + y) * scale[1], 0), row((x * skew[1] + y * skew[0] + z) * scale[2], 0),
             row(parts.translation, 1)}};
}

DecomposedTransform turnedTowards(const DecomposedTransform& parts, const Float4& rotation)
{
    const auto [x, y, z, w] = parts.rotation;
    // The rotation after a half turn about each of its own axes. That reverses the other two axes,
    // so their scales change sign, and so does a skew between a reversed axis and the one that
    // stays.
    const Float4 halfTurns[] = {{w, z, -y, -x}, {-z, w, x, -y}, {y, -x, w, -z}};
    DecomposedTransform best = parts;
    for (std::size_t axis = 0; axis < 3; ++axis) {
        if (std::abs(dot(halfTurns[axis], rotation)) <= std::abs(dot(best.rotation, rotation))) continue;
        best.rotation = halfTurns[axis];
        for (std::size_t i = 0; i < 3; ++i) {
            best.scale[i] = i == axis ? parts.scale[i] : -parts.scale[i];
            best.skew[i] = i == axis ? parts.skew[i] : -parts.skew[i];
        }
    }
    return best;
}

Float4 slerp(const Float4& from, Float4 to, f32 weight)
{
    constexpr f32 nearly_equal = 0.9999f;  // there the arc is straight, and its angle imprecise
    if (dot(from, to) < 0) to = to * -1;
    const f32 cosine = dot(from, to);
    if (cosine > nearly_equal) return normalized(lerp(from, to, weight));
    const f32 angle = std::acos(cosine);
    // The usual division by the sine of the whole angle is left to normalized().
    return normalized(from * std::sin((1 - weight) * angle) + to * std::sin(weight * angle));
}

}
