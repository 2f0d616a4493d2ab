/*
 * Pairs the matrices of two frames, surest first: by the order of the marked ones, then by
 * likeness among those with a common key, and last by id for what is still alone. Every stage goes
 * through the same record of what is paired, which outlives a call, so scenes handled earlier have
 * first choice of the matrices they share.
 */
#include "renderer/match/transform_pairing.h"

#include "renderer/match/nearest_points.h"

namespace Vantor {

namespace {

// What matrices are compared by.
struct Pose {
    u32 index;
    Float3 place, onScreen;
    std::array<Float3, 3> directions{};
    Float3 logarithmOfScale{};
    bool isMirrored;

    Pose(u32 index, const Matrix& world, const Matrix& viewProj)
        : index(index), place(positionOf(world)), isMirrored(volumeOf(world) < 0)
    {
        const Float4 clip = transform(place, viewProj);
        // Close to the camera's plane w is nearly 0, and dividing by it would blow up the place on
        // the screen.
        onScreen = std::abs(clip[3]) < 1e-6f ? xyz(clip) : xyz(clip) * (1 / clip[3]);
        for (std::size_t axis = 0; axis < 3; ++axis) {
            const f32 size = length(xyz(world[axis]));
            // A flat axis keeps a zero direction and logarithm, as the logarithm of 0 is infinite
            // and would spoil the score. The negated test catches NaN too.
            if (!(size > 0)) continue;
            directions[axis] = xyz(world[axis]) * (1 / size);
            logarithmOfScale[axis] = std::log(size);
        }
    }
};

}

// Adds the distances in the world and on the screen to the differences of the axes. At the same
// place, twice the size costs about 0.69 for each axis, and a quarter turn about one axis costs 1
// for each of the other two.
static f32 scoreTransformPair(const Pose& a, const Pose& b)
{
    f32 score = length(a.place - b.place) + length(a.onScreen - b.onScreen);
    for (std::size_t axis = 0; axis < 3; ++axis)
        score +=
            1 - dot(a.directions[axis], b.directions[axis]) + std::abs(a.logarithmOfScale[axis] - b.logarithmOfScale[axis]);
    return score;
}

TransformPairing::TransformPairing(const Workload& workload, const Workload& previous,
                                   std::span<const WorldInterpolation> history)
    : workload(workload), previous(previous), history(history), paired(workload.worldTransforms.size(), history.size())
{}

// To compare each with each would take too long where many are drawn alike. Those are compared that are expected nearby, and the
// one in the same place of the list, which tells apart what stands on one spot.
std::vector<TransformPairing::Candidate> TransformPairing::findCandidates(const Side& side, const Side& previousSide) const
{
    std::vector<Candidate> candidates;
    std::vector<Pose> expected;
    forEachCommonKey(side.transforms, previousSide.transforms, [&](const auto& now, const auto& before) {
        expected.clear();
        std::vector<NearestPoints::Point> places;
        for (const auto& [key, index] : before) {
            if (paired.hasPrevious(index)) continue;
            Pose pose(index, previous.worldTransforms[index], previousSide.viewProj);
            // Moved on by its last step, so that it is looked for where it should be by now. After
            // a jump that step says nothing.
            if (!history[index].hasJumped) pose.place = pose.place + history[index].step;
            if (!isFinite(pose.place)) continue;
            // The number is the position in expected, not the index of the matrix. The rank below
            // counts in the same list.
            places.push_back({pose.place, u32(expected.size())});
            expected.push_back(pose);
        }
        if (expected.empty()) return;

        NearestPoints nearest(std::move(places));
        u32 rank = 0;
        for (const auto& [key, index] : now) {
            // Skipped matrices don't raise the rank, just as paired ones are left out of expected.
            // In later rounds the ranks thus line up among those that remain.
            if (paired.hasCurrent(index) || !isFinite(workload.worldTransforms[index])) continue;
            const Pose pose(index, workload.worldTransforms[index], side.viewProj);
            const auto compare = [&](const Pose& other) {
                const f32 score = scoreTransformPair(pose, other);
                // NaN has no order and would break the sort below. A mirrored matrix does not
                // continue one that isn't.
                if (pose.isMirrored == other.isMirrored && std::isfinite(score))
                    candidates.push_back({score, pose.index, other.index});
            };
            const std::span<const u32> near = nearest.find(pose.place);
            for (const u32 number : near) compare(expected[number]);
            if (rank < expected.size() && !std::ranges::count(near, rank)) compare(expected[rank]);
            ++rank;
        }
    });
    // By score, then by the indices, so equal scores come out in the same order each time.
    std::ranges::sort(candidates);
    return candidates;
}

bool TransformPairing::isAsExpected(IndexPair pair) const
{
    constexpr f32 tolerance = 0.25f;
    const auto& [step, hasJumped] = history[pair.previous];
    const Float3 expected = positionOf(previous.worldTransforms[pair.previous]) + step;
    // After a step of 8 it must lie less than 2 from the expected place. What stood still has a
    // tolerance of 0 and does not pass.
    return !hasJumped && length(positionOf(workload.worldTransforms[pair.current]) - expected) < tolerance * length(step);
}

// Those that are still alone, by their ids only.
static DrawnParts::List findLeftOver(const Workload& workload, const DrawnParts& parts, const auto& isPaired)
{
    DrawnParts left;
    // The key is now the id alone, so matrices that had different keys can meet.
    for (const auto& [key, index] : parts.transforms)
        if (!isPaired(index)) left.transforms.push_back({workload.groupOfWorld(index).matrixId, index});
    left.finish();
    return std::move(left.transforms);
}

std::vector<IndexPair> TransformPairing::pair(const GameScene& scene, const GameScene& previousScene)
{
    std::vector<IndexPair> pairs;
    for (const IndexPair marked : pairInOrder(scene.parts.markedTransforms, previousScene.parts.markedTransforms))
        if (paired.take(marked)) pairs.push_back(marked);

    const Side side{scene.parts.transforms, workload.viewProjTransforms[scene.transformsIndices.front()]};
    const Side previousSide{previousScene.parts.transforms,
                            previous.viewProjTransforms[previousScene.transformsIndices.front()]};
    // Who has lost all its candidates to others gets new ones from those that are left.
    constexpr int most_rounds = 4;
    for (int round = 0; round < most_rounds; ++round) {
        const std::vector<Candidate> candidates = findCandidates(side, previousSide);
        if (candidates.empty()) break;
        // The best score takes its pair first. If two matrices want the same previous one, the
        // worse is turned down, and the next round searches for it without those already taken.
        for (const auto& [score, now, before] : candidates)
            if (paired.take({now, before})) pairs.push_back({now, before});
    }

    // A car that gets a finer model, or a road of which other triangles are in sight, is still known by its way.
    const auto left = findLeftOver(workload, scene.parts, [this](u32 index) { return paired.hasCurrent(index); });
    const auto previousLeft =
        findLeftOver(previous, previousScene.parts, [this](u32 index) { return paired.hasPrevious(index); });
    // The keys say less here, so the movement must confirm the pair. It is tested before take, or
    // a rejected pair would use up both matrices.
    for (const auto& [score, now, before] : findCandidates({left, side.viewProj}, {previousLeft, previousSide.viewProj}))
        if (isAsExpected({now, before}) && paired.take({now, before})) pairs.push_back({now, before});
    return pairs;
}

}
