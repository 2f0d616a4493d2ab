// Follows a scene's camera from one frame to the next.
#pragma once

#include "renderer/match/transform_interpolation.h"

#include <span>

namespace Vantor {

using Camera = Matrix4::ViewAndProjection;
Camera cameraOf(const Workload& workload, u32 transformsIndex);

// How far a camera in perspective has come between two frames.
struct CameraStep {
    static constexpr f32 unknown = -1;

    f32 distance = unknown;  // in distances of its near plane, which tell how large the game's units are
    f32 cosine = 1;          // of the angle that it has turned by

    // Some games leave the camera at the origin and move the world. The steps of the scene's matrices tell about those.
    static CameraStep measure(Camera previous, Camera current, std::span<Float3> worldSteps);
    bool isCut(f32 lastDistance) const;
};

// It is the camera's place that moves evenly, not the view's matrix. So what rides with the camera stays still on the screen.
class CameraInterpolation {
    Camera previous, current;
    std::optional<TransformInterpolation> place;

public:
    // Nothing when the camera stands still, or has a matrix that can't be inverted.
    static std::optional<CameraInterpolation> between(const Camera& previous, const Camera& current,
                                                      TransformInterpolation::Components moving, bool decomposes);

    Matrix interpolate(f32 weight) const;  // view times projection
};

}
