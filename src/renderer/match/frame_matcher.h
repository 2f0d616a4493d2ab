// Finds what moves from each workload to the next, so that frames between them can be drawn.
#pragma once

#include "renderer/match/match_worker_pool.h"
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
    // So many matrices must be left for other threads: to match fewer takes no longer than to wake them (bench/match.cpp).
    static constexpr u32 fewest_to_share = 1000;

    explicit FrameMatcher(u32 fewestToShare = fewest_to_share) : fewestToShare(fewestToShare) {}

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
    };
    class Match;

    // What a Match has found: what moves, by its place in the workload's lists, and what it was.
    struct Findings {
        std::vector<std::pair<u32, CameraInterpolation>> cameras;
        std::vector<std::pair<u32, TransformInterpolation>> worlds;
        std::vector<u32> tiles;
        std::vector<IndexPair> lookAts;  // other scenes may have found the same ones
        Matches matches;

        void clear();
        bool anyMoves() const { return !cameras.empty() || !worlds.empty() || !tiles.empty(); }
    };

    void forEach(std::size_t count, const MatchWorkerPool::Task& task);
    void setFrame(const Workload& workload);
    void mergeFindings(const Workload& workload, const Workload& previous);

    GameFrame frame, previousFrame;
    std::vector<Findings> findings;
    std::vector<std::pair<u32, RSPLookAt>> lookAts;  // those that move, with what they were
    Matches matches;
    MovingRecords between;

    const u32 fewestToShare;
    MatchWorkerPool pool;
};

}
