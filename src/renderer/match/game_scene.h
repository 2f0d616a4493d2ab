// What one camera sees through one viewport.
#pragma once

#include "renderer/match/camera.h"
#include "renderer/match/drawn_parts.h"

namespace Vantor {

struct GameScene {
    Projection::Type type = Projection::Unknown;
    std::vector<u32> transformsIndices;  // of its projections; the first stands for all
    DrawnParts parts;

    // The camera's way from the frame before.
    f32 cameraMovement = CameraStep::unknown;
    Float3 cameraStep{};
};

// None when there are more than any game has.
std::vector<GameScene> findScenes(const Workload& workload);

// The most similar cameras first, but only in the same place on the screen: split screens must not mix.
std::vector<IndexPair> pairScenes(const Workload& workload, std::span<const GameScene> scenes, const Workload& previous,
                                  std::span<const GameScene> previousScenes);

}
