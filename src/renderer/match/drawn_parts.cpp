/*
 * Boils draw calls down to lists of hashed keys with indices, by which the parts of two frames can
 * be found again. add() files the matrices, tiles and look-at entries of one call after the other,
 * and finish() must follow the last of them, since shareAnythingWith and pairInOrder walk two
 * lists side by side and rely on their being sorted.
 */
#include "renderer/match/drawn_parts.h"

#include "renderer/record/hash.h"

#include <bit>

namespace Vantor {

static u64 keyOf(auto... values) { return hash(std::array{u64(values)...}); }

// A call goes on over all objects that are drawn alike. Which ones these are changes, but not how many corners each has.
static void forEachTransform(const Workload& workload, const DrawCall& call, const auto& action)
{
    const std::span corners = std::span(workload.faceIndices).subspan(call.firstFaceIndex, 3 * call.triangleCount);
    if (call.minWorldIndex == call.maxWorldIndex) return action(call.minWorldIndex, corners.size());
    std::vector<std::pair<u32, std::size_t>> runs;
    for (const u32 vertex : corners) {
        if (runs.empty() || runs.back().first != workload.worldIndices[vertex])
            runs.emplace_back(workload.worldIndices[vertex], 0);
        ++runs.back().second;
    }
    // Sorting brings the runs of one matrix together. Corners that use 5, 5, 5, 7, 7, 7, 5, 5, 5
    // make the runs (5, 3), (7, 3), (5, 3), and the action gets 5 with 6 corners, then 7 with 3.
    std::ranges::sort(runs);
    for (auto run = runs.begin(); run != runs.end();) {
        const u32 index = run->first;
        std::size_t count = 0;
        for (; run != runs.end() && run->first == index; ++run) count += run->second;
        action(index, count);
    }
}

// All but the place of its corners, which is what scrolls.
static u64 layoutOf(const RDPTile& tile)
{
    return keyOf(tile.fmt, tile.siz, tile.stride, tile.masks, tile.maskt, tile.cms, tile.cmt, std::bit_cast<u32>(tile.shifts),
                 std::bit_cast<u32>(tile.shiftt));
}

static u64 pictureOf(const DrawCallTile& tile) { return tile.usesTileCopy ? tile.copyHash : tile.hash; }

void DrawnParts::add(const Workload& workload, const DrawCall& call)
{
    if (!call.triangleCount) return;
    const u64 state = keyOf(call.combine.w0, call.combine.w1, call.otherMode.low, call.otherMode.high, call.geometryMode);
    u64 ids = 0;
    bool scrolls = false, needsSameTexture = false;
    forEachTransform(workload, call, [&](u32 index, std::size_t corners) {
        const TransformGroup& group = workload.groupOfWorld(index);
        const bool isMarked = group.matrixId != TransformGroup::automatic, hasId = group.matrixId != TransformGroup::no_id;
        // A marked matrix that is paired in order goes by its id alone, so it is found again even
        // when it is drawn differently. The others need the same state and corner count too, and
        // one without an id gets into neither list.
        if (hasId && isMarked && group.ordering == TransformGroup::InOrder) markedTransforms.push_back({group.matrixId, index});
        else if (hasId && (!isMarked || group.ordering == TransformGroup::BySimilarity))
            transforms.push_back({keyOf(state, corners, group.matrixId), index});
        looks.push_back({keyOf(state, corners), 0});
        // The matrices come in rising order of their index, so the same ids in the same order give
        // the same number.
        ids = ids * 33 ^ group.matrixId;
        scrolls |= group.tile != TransformGroup::Never;
        needsSameTexture |= group.tile == TransformGroup::Decide;
    });

    const u64 key = keyOf(state, call.triangleCount, ids);
    for (u32 i = 0; i < call.tileCount; ++i) {
        const u32 index = call.firstTile + i;
        const DrawCallTile& tile = workload.drawCallTiles[index];
        if (!tile.used) continue;
        looks.push_back({keyOf(state, pictureOf(tile)), 0});
        // The key holds the tile's position within its call. Its picture counts where a group asks
        // for a decision; elsewhere a 0 stands in, and the tile is paired even if its picture has
        // changed.
        if (scrolls)
            tiles.push_back({keyOf(key, i, layoutOf(workload.rdpTiles[index]), needsSameTexture ? pictureOf(tile) : 0), index});
    }
    // The first corner speaks for the whole call, and 0 means that it has no entry. The list's
    // index lies above the two lowest bits, so 9 gives 2.
    if (const u32 lookAt = workload.lookAtIndices[workload.faceIndices[call.firstFaceIndex]])
        lookAts.push_back({key, lookAt / 4});
}

void DrawnParts::finish()
{
    for (List* const list : {&markedTransforms, &transforms, &tiles, &lookAts, &looks}) {
        list->erase(std::unique(list->begin(), list->end()), list->end());  // neighbours are often equal
        // Entries with equal keys end up in order of their index, which is the order that
        // pairInOrder goes by.
        std::ranges::sort(*list);
        list->erase(std::unique(list->begin(), list->end()), list->end());
    }
}

bool DrawnParts::shareAnythingWith(const DrawnParts& other) const
{
    bool shares = false;
    const auto note = [&](auto&&...) { shares = true; };
    forEachCommonKey(looks, other.looks, note);
    if (!shares) forEachCommonKey(markedTransforms, other.markedTransforms, note);
    return shares;
}

std::vector<IndexPair> pairInOrder(const DrawnParts::List& current, const DrawnParts::List& previous)
{
    std::vector<IndexPair> pairs;
    forEachCommonKey(current, previous, [&](std::span<const KeyedIndex> now, std::span<const KeyedIndex> before) {
        // What one frame has more of stays without a partner: three entries now and two before
        // make two pairs. An index filed under several keys can turn up in several pairs.
        for (std::size_t i = 0; i < std::min(now.size(), before.size()); ++i) pairs.push_back({now[i].index, before[i].index});
    });
    return pairs;
}

}
