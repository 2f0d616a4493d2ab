/*
 * Decides which parts of a matrix move between two frames, and blends them. The group's wishes
 * become flags, both matrices are taken apart once, and each weight then blends the flagged parts
 * and composes them again. Without both decompositions the elements are blended one by one.
 */
#include "renderer/match/transform_interpolation.h"

namespace Vantor {

bool translationTest(const Float3& step, const Float3& lastStep)
{
    constexpr f32 short_step = 5, greatest_growth = 10;
    const f32 squared = dot(step, step);
    // For a step in the same direction this allows just under ten times the last length. A step of
    // 20 passes after one of 3, as 400 is below 600, but not after one of 1. Long steps backwards
    // fail.
    return squared < short_step * short_step || squared < greatest_growth * dot(step, lastStep);
}

TransformInterpolation::Components TransformInterpolation::Components::of(const TransformGroup& group, bool hasJumped)
{
    const bool goesOn = !hasJumped || group.position != TransformGroup::Decide;
    // Scale, skew and perspective that are left open follow this too, so a group that fixes its
    // rotation holds them still unless it asks for them.
    const bool turns = goesOn && group.rotation == TransformGroup::Decide;
    const auto moves = [](u8 wish, bool decision) {
        return wish == TransformGroup::Decide ? decision : wish == TransformGroup::Always;
    };
    return {moves(group.position, goesOn), moves(group.rotation, turns), moves(group.scale, turns), moves(group.skew, turns),
            moves(group.perspective, turns)};
}

std::optional<TransformInterpolation> TransformInterpolation::between(const Matrix& previous, const Matrix& current,
                                                                      Components moving, bool decomposes)
{
    if (!moving.any() || previous == current) return {};
    TransformInterpolation way;
    way.previous = previous;
    way.current = current;
    way.moving = moving;
    if (decomposes) {
        way.from = decomposeTransform(previous);
        way.to = decomposeTransform(current);
    }
    if (!way.from || !way.to) return isInvertible(previous) && isInvertible(current) ? std::optional(way) : std::nullopt;
    // Else what begins to be mirrored would make half a turn on its way.
    if (way.from->flipped != way.to->flipped) way.from = turnedTowards(*way.from, way.to->rotation);
    return way;
}

Matrix TransformInterpolation::interpolate(f32 weight) const
{
    // Gives back the exact matrix, without the rounding of taking it apart and composing it.
    if (weight == 1) return current;
    if (!from || !to) return lerpMatrices(weight);
    DecomposedTransform parts = *to;
    if (moving.translation) parts.translation = lerp(from->translation, to->translation, weight);
    if (moving.rotation) parts.rotation = slerp(from->rotation, to->rotation, weight);
    if (moving.scale) parts.scale = lerp(from->scale, to->scale, weight);
    if (moving.skew) parts.skew = lerp(from->skew, to->skew, weight);
    if (moving.perspective) parts.perspective = lerp(from->perspective, to->perspective, weight);
    return composeTransform(parts);
}

Matrix TransformInterpolation::lerpMatrices(f32 weight) const
{
    Matrix result = Matrix4::lerp(previous, current, weight);
    for (std::size_t row = 0; row < 4; ++row)
        for (std::size_t column = 0; column < 4; ++column) {
            // The last column goes by perspective, the rest of the last row by translation. The
            // upper 3x3 mixes rotation, scale and skew, and goes by the rotation flag alone.
            const bool moves = column == 3 ? moving.perspective : row == 3 ? moving.translation : moving.rotation;
            if (!moves) result[row][column] = current[row][column];
        }
    return result;
}

}
