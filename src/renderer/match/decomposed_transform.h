// A matrix as what it does: it scales, skews, turns, moves and foreshortens, in this order.
#pragma once

#include "renderer/match/vectors.h"

#include <optional>

namespace Vantor {

struct DecomposedTransform {
    Float3 scale{};     // all three are negative when it mirrors
    Float3 skew{};      // z along y, z along x, y along x
    Float4 rotation{};  // a quaternion: x, y, z, w
    Float3 translation{};
    Float4 perspective{0, 0, 0, 1};
    bool flipped = false;
};

std::optional<DecomposedTransform> decomposeTransform(const Matrix& matrix);  // nothing of a flat one, or of a lens
Matrix composeTransform(const DecomposedTransform& parts);

// The same matrix, mirrored along those axes that leave it turned most like this rotation.
DecomposedTransform turnedTowards(const DecomposedTransform& parts, const Float4& rotation);

// Evenly along the shorter arc.
Float4 slerp(const Float4& from, Float4 to, f32 weight);

}
