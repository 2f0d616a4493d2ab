// Finds what moves from each workload to the next, so that frames between them can be drawn.
#pragma once

#include "renderer/match/tile_interpolation.h"
#include "renderer/match/transform_pairing.h"

namespace Vantor {

// What the parts of a workload were in the one before, each by its place in the workload's lists.
struct Matches {
    struct World : IndexPair {
        bool hasJumped;  // so it stands still in between
    };
    std::optional<u64> workload;
    u64 previous = 0;
    std::vector<IndexPair> cameras, tiles;
    std::vector<World> worlds;
};

class FrameMatcher {
public:
    // Gives the workload's vertices their velocities. False when nothing in it moves.
    bool match(Workload& workload, const Workload& previous);

    // Of the workload that was matched last, until the next call. A weight of 0 stands for the one before it, 1 for itself.
    // With the weight of the frame that was drawn before, it also tells where all was then.
    const MovingRecords& interpolate(const Workload& workload, f32 weight, std::optional<f32> prevWeight = {});

    const Matches& lastMatches() const { return matches; }

private:
    // A workload, and how it has come from the one before.
    struct GameFrame {
        std::optional<u64> id;
        std::vector<GameScene> scenes;
        std::vector<WorldInterpolation> worlds;
        std::vector<TileInterpolation> tiles;

        void set(const Workload& workload);
    };
    class Match;

    // What moves, by its place in the workload's lists.
    struct Motions {
        std::vector<std::pair<u32, CameraInterpolation>> cameras;
        std::vector<std::pair<u32, TransformInterpolation>> worlds;
        std::vector<u32> tiles;
        std::vector<std::pair<u32, RSPLookAt>> lookAts;  // with what they were
    };

    GameFrame frame, previousFrame;
    Motions motions;
    Matches matches;
    MovingRecords between;
};

}
