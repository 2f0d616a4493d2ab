// What one camera sees through one viewport.
#pragma once

#include "renderer/match/camera.h"
#include "renderer/match/drawn_parts.h"

namespace Vantor {

struct GameScene {
    Projection::Type type = Projection::Unknown;
    std::vector<const Projection*> projections;  // as long as their workload is there
    std::vector<u32> transformsIndices;          // theirs; the first stands for all
    IndexRange worlds, tiles;                    // that it draws with
    DrawnParts parts;

    // The camera's way from the frame before.
    f32 cameraMovement = CameraStep::unknown;
    Float3 cameraStep{};
};

// Without their parts. None when there are more than any game has.
std::vector<GameScene> findScenes(const Workload& workload);

DrawnParts findParts(const Workload& workload, const GameScene& scene);

// The most similar cameras first, but only in the same place on the screen: split screens must not mix.
std::vector<IndexPair> pairScenes(const Workload& workload, std::span<const GameScene> scenes, const Workload& previous,
                                  std::span<const GameScene> previousScenes);

// Whether no two of the pairs meet in a matrix or a tile, now or before.
bool shareNothing(std::span<const IndexPair> pairs, std::span<const GameScene> scenes,
                  std::span<const GameScene> previousScenes);

}
