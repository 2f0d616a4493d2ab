// The way from a matrix of the previous frame to the one that continues it.
#pragma once

#include "renderer/match/decomposed_transform.h"
#include "renderer/record/workload.h"

namespace Vantor {

// Whether a step is a movement and no jump: it is short, or goes on much as the last one went.
bool translationTest(const Float3& step, const Float3& lastStep);

class TransformInterpolation {
public:
    // What lies between the two. The rest is as in the current matrix.
    struct Components {
        bool translation = false, rotation = false, scale = false, skew = false, perspective = false;

        // What the group leaves open moves, unless the matrix has jumped.
        static Components of(const TransformGroup& group, bool hasJumped);
        bool any() const { return translation || rotation || scale || skew || perspective; }
    };

    // Nothing when there is no way between them: they are equal, or one can't be inverted.
    static std::optional<TransformInterpolation> between(const Matrix& previous, const Matrix& current, Components moving,
                                                         bool decomposes);

    Matrix interpolate(f32 weight) const;  // 0 gives the previous matrix, 1 the current one

private:
    Matrix lerpMatrices(f32 weight) const;

    Matrix previous, current;
    std::optional<DecomposedTransform> from, to;  // without them, element by element
    Components moving{};
};

}
