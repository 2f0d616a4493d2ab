// Finds for each matrix of a scene the one that it continues.
#pragma once

#include "renderer/match/game_scene.h"

namespace Vantor {

// How a matrix came from the frame before.
struct WorldInterpolation {
    Float3 step{};
    bool hasJumped = false;  // then it is not expected to make that step again
};

// For all scenes that share matrices, since each of those is paired once.
class TransformPairing {
public:
    TransformPairing(const Workload& workload, const Workload& previous, std::span<const WorldInterpolation> history);

    std::vector<IndexPair> pair(const GameScene& scene, const GameScene& previousScene);

private:
    // The matrices of one frame that may be paired, and what they are seen through.
    struct Side {
        std::span<const KeyedIndex> transforms;
        const Matrix& viewProj;
    };

    struct Candidate {
        f32 score;  // the lower, the more alike
        u32 current, previous;

        auto operator<=>(const Candidate&) const = default;
    };

    std::vector<Candidate> findCandidates(const Side& side, const Side& previousSide) const;
    bool isAsExpected(IndexPair pair) const;

    const Workload &workload, &previous;
    const std::span<const WorldInterpolation> history;  // of the previous frame's matrices
    Pairing paired;
};

}
