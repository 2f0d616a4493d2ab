/*
 * Sorts a workload's projections into scenes and finds out which scene of the previous workload
 * each one continues. findScenes puts projections together that share a target, a type, a viewport
 * and nearly the same camera, and findParts then lists what such a scene draws. pairScenes matches
 * the scenes of two workloads by how little their cameras differ, and shareNothing tells whether
 * the pairs can be worked on separately. Scenes point into the workload's projections, so they are
 * of use just as long as those stay in place.
 */
#include "renderer/match/game_scene.h"

namespace Vantor {

static f64 cameraDifference(const Workload& workload, u32 index, const Workload& other, u32 otherIndex)
{
    // Widened before they are added, so that two large sums can't overflow together.
    return f64(Matrix4::sumAbsDifference(workload.viewTransforms[index], other.viewTransforms[otherIndex])) +
           f64(Matrix4::sumAbsDifference(workload.projTransforms[index], other.projTransforms[otherIndex]));
}

static bool drawAlike(const FramebufferPair& a, const FramebufferPair& b)
{
    const auto usesDepth = [](const FramebufferPair& pair) { return pair.readsDepth || pair.writesDepth; };
    // The depth image counts only if both use depth; one that ignores it can belong with either.
    return a.colorImage == b.colorImage && (!usesDepth(a) || !usesDepth(b) || a.depthImage == b.depthImage);
}

static bool matchesScene(const Workload& workload, const GameScene& scene, const Projection& projection)
{
    constexpr f64 tolerance = 1e-6;
    const u32 first = scene.transformsIndices.front(), index = projection.transformsIndex;
    // The same index passes without a comparison. A camera with a NaN in it would fail the
    // tolerance even against itself, and each of its projections would become a scene of its own.
    return scene.type == projection.type && workload.viewports[first] == workload.viewports[index] &&
           (first == index || cameraDifference(workload, first, workload, index) <= tolerance);
}

// See-through calls are cut where something stands between their triangles, elsewhere in each frame. So the pieces count as one
// again: they share a number, and their faces lie beside each other.
static void addCalls(const Workload& workload, const Projection& projection, DrawnParts& parts)
{
    std::vector<const DrawCall*> calls;
    for (const DrawCall& call : projection.drawCalls)
        if (call.presetVisible) calls.push_back(&call);
    // Brings the pieces of a call together in the order of their faces, so that a single pass can
    // join them. A piece that starts at face index 30 with 4 triangles is continued by one that
    // starts at 42.
    std::ranges::sort(calls, {}, [](const DrawCall* call) { return std::pair(call->callIndex, call->firstFaceIndex); });
    for (auto call = calls.begin(); call != calls.end();) {
        DrawCall whole = **call;
        while (++call != calls.end() && (*call)->callIndex == whole.callIndex)
            if ((*call)->firstFaceIndex == whole.firstFaceIndex + 3 * whole.triangleCount)
                whole.triangleCount += (*call)->triangleCount;
        parts.add(workload, whole);
    }
}

std::vector<GameScene> findScenes(const Workload& workload)
{
    constexpr std::size_t most_scenes = 256;  // each is compared with each
    std::vector<GameScene> scenes;
    // Runs parallel to scenes: entry i is the framebuffer pair in which scene i was first seen.
    // Both must grow together.
    std::vector<const FramebufferPair*> firstPairs;
    for (const FramebufferPair& pair : workload.framebufferPairs)
        for (const Projection& projection : pair.projections) {
            if (!projection.usesIndexedVertices()) continue;
            std::size_t i = 0;
            while (i < scenes.size() && !(drawAlike(*firstPairs[i], pair) && matchesScene(workload, scenes[i], projection)))
                ++i;
            // Reached when 256 scenes exist and the projection fits none of them. The whole
            // workload then counts as having no scenes, so nothing in it is paired.
            if (i == most_scenes) return {};
            if (i == scenes.size()) {
                scenes.emplace_back().type = projection.type;
                firstPairs.push_back(&pair);
            }
            scenes[i].projections.push_back(&projection);
            scenes[i].transformsIndices.push_back(projection.transformsIndex);
            for (const DrawCall& call : projection.drawCalls) {
                // Calls that aren't visible widen the ranges too, though findParts skips them. The
                // ranges serve to rule out sharing, so they may be too wide but not too narrow.
                scenes[i].worlds.include({call.minWorldIndex, call.maxWorldIndex});
                // The last index is inclusive: 3 tiles from 10 on give 10 to 12. A call without
                // tiles must be left out, as its last index would come before its first.
                if (call.tileCount) scenes[i].tiles.include({call.firstTile, call.firstTile + call.tileCount - 1});
            }
        }
    return scenes;
}

DrawnParts findParts(const Workload& workload, const GameScene& scene)
{
    DrawnParts parts;
    for (const Projection* const projection : scene.projections) addCalls(workload, *projection, parts);
    parts.finish();
    return parts;
}

// Each holds the other's middle. That lets a viewport slide or grow.
static bool lieAlike(const RSPViewport& a, const RSPViewport& b)
{
    const auto overlaps = [&](std::size_t axis) {
        // Middles at 160 and 200 are 40 apart, so scales of 160 and 60 count as alike, and scales
        // of 160 and 30 don't. A scale may be negative, hence its absolute value.
        return std::abs(a.translate[axis] - b.translate[axis]) < std::min(std::abs(a.scale[axis]), std::abs(b.scale[axis]));
    };
    return overlaps(0) && overlaps(1);
}

std::vector<IndexPair> pairScenes(const Workload& workload, std::span<const GameScene> scenes, const Workload& previous,
                                  std::span<const GameScene> previousScenes)
{
    std::vector<std::tuple<f64, u32, u32>> candidates;
    for (u32 i = 0; i < scenes.size(); ++i)
        for (u32 k = 0; k < previousScenes.size(); ++k) {
            const u32 now = scenes[i].transformsIndices.front(), before = previousScenes[k].transformsIndices.front();
            if (scenes[i].type != previousScenes[k].type || !lieAlike(workload.viewports[now], previous.viewports[before]))
                continue;
            const f64 difference = cameraDifference(workload, now, previous, before);
            // A NaN has no place in an order, so it would upset the sort below.
            if (std::isfinite(difference)) candidates.emplace_back(difference, i, k);
        }
    // The closest go first, and equal ones by their index. If scene 1 is nearest to the earlier
    // scene 0, scene 0 has to take another or stay alone. The pairs keep this order, so where
    // scenes share matrices, the closest scenes get to pair them first.
    std::ranges::sort(candidates);

    std::vector<IndexPair> pairs;
    Pairing paired(scenes.size(), previousScenes.size());
    for (const auto& [difference, now, before] : candidates)
        if (paired.take({now, before})) pairs.push_back({now, before});
    return pairs;
}

bool shareNothing(std::span<const IndexPair> pairs, std::span<const GameScene> scenes,
                  std::span<const GameScene> previousScenes)
{
    // Compares whole ranges, so two scenes may seem to meet without sharing anything, which costs
    // just the split into tasks. An empty range starts at the largest number and ends at 0, so it
    // doesn't meet another empty one. Look-at entries aren't looked at here, as mergeFindings
    // sorts out those found twice.
    const auto meet = [](const GameScene& a, const GameScene& b) {
        return a.worlds.overlaps(b.worlds) || a.tiles.overlaps(b.tiles);
    };
    // Each pair is held against those before it, in both workloads: elements of the new one are
    // written to, and those of the old one may be paired just once.
    for (std::size_t i = 0; i < pairs.size(); ++i)
        for (const auto [now, before] : pairs.first(i))
            if (meet(scenes[now], scenes[pairs[i].current]) || meet(previousScenes[before], previousScenes[pairs[i].previous]))
                return false;
    return true;
}

}
