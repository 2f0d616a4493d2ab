/*
 * Draws see-through triangles from far to near within each perspective projection. sortProjection
 * takes the suitable calls out of the list, splitByDepth cuts them into runs of connected
 * triangles and sorts these, and the resulting pieces go back as one block. The face indices are
 * rewritten in place, and the draw call counts grow with the pieces.
 */
#include "renderer/record/order/see_through.h"

#include <algorithm>
#include <limits>

namespace Vantor {

namespace {

// Triangles of one draw call that hang together.
struct Run {
    u32 call;       // among the moved ones
    u32 firstFace;  // in a copy of their faces
    u32 triangleCount;
    // The largest fourth component among its vertices, so a run is placed by its farthest point.
    f32 maxDepth;
};

bool isNested(const DrawCall& call, u32 listDepth)
{
    // A call without a known depth never counts as nested.
    return call.minListDepth != DrawCall::no_depth && call.minListDepth >= listDepth;
}

bool isSeeThrough(const DrawCall& call, const Workload& workload)
{
    constexpr u32 depth_and_blend = 0x4C30, tests_and_blends = 0x4810;  // tests the depth, keeps it, and mixes
    // Of the masked bits, 0x4000, 0x800 and 0x10 must be set, while 0x400 and 0x20 must be clear.
    if (call.otherMode.drawsWholePixels() || (call.otherMode.low & depth_and_blend) != tests_and_blends) return false;
    const auto* const tiles = workload.drawCallTiles.data() + call.firstTile;
    return std::none_of(tiles, tiles + call.tileCount, [](const DrawCallTile& tile) { return tile.usesTileCopy; });
}

std::vector<Run> findRuns(const Workload& workload, const std::vector<DrawCall>& calls, const std::vector<u32>& faces)
{
    std::vector<Run> runs;
    u32 face = 0;
    for (u32 i = 0; i < calls.size(); ++i)
        for (u32 t = 0; t < calls[i].triangleCount; ++t, face += 3) {
            const u32* const triangle = &faces[face];
            // Only the triangle just before is compared, and by index, not position. After 0 1 2,
            // the triangle 2 1 3 continues the run and 4 5 6 begins another. The first triangle of
            // a call always begins one.
            const bool connected = t && std::find_first_of(triangle, triangle + 3, triangle - 3, triangle) != triangle + 3;
            if (!connected) runs.push_back({i, face, 0, std::numeric_limits<f32>::lowest()});
            ++runs.back().triangleCount;
            for (u32 k = 0; k < 3; ++k)
                runs.back().maxDepth = std::max(runs.back().maxDepth, workload.transformedPositions[triangle[k]][3]);
        }
    return runs;
}

// Each draw call keeps its place in the face indices, and has its triangles there in the order in which they are drawn.
std::vector<DrawCall> splitByDepth(Workload& workload, const std::vector<DrawCall>& calls)
{
    // The faces are copied because the originals are overwritten below. The other list holds, for
    // each call, where its next triangles go.
    std::vector<u32> faces, next;
    for (const DrawCall& call : calls) {
        const auto first = workload.faceIndices.begin() + call.firstFaceIndex;
        faces.insert(faces.end(), first, first + 3 * call.triangleCount);
        next.push_back(call.firstFaceIndex);
    }
    std::vector<Run> runs = findRuns(workload, calls, faces);
    if (runs.size() < 2) return calls;
    // Being stable, the sort leaves runs of equal depth in the order of the list.
    std::stable_sort(runs.begin(), runs.end(), [](const Run& a, const Run& b) { return a.maxDepth > b.maxDepth; });

    std::vector<DrawCall> pieces;
    for (u32 i = 0; i < runs.size(); ++i) {
        const Run& run = runs[i];
        // Neighbouring runs of one call share a piece. If runs of 2, 1 and 3 triangles come from
        // calls 0, 1 and 0, there are three pieces, and the last starts 6 indices after the first.
        if (i == 0 || run.call != runs[i - 1].call) {
            pieces.push_back(calls[run.call]);
            pieces.back().firstFaceIndex = next[run.call];
            pieces.back().triangleCount = 0;
        }
        pieces.back().triangleCount += run.triangleCount;
        std::copy_n(&faces[run.firstFace], 3 * run.triangleCount, &workload.faceIndices[next[run.call]]);
        next[run.call] += 3 * run.triangleCount;
    }
    return pieces;
}

}

static void sortProjection(Workload& workload, Projection& projection, u32 listDepth)
{
    std::vector<DrawCall> staying, moved;
    std::size_t firstMoved = 0, behindSolid = 0;
    bool inVertexTest = false;
    for (const DrawCall& call : projection.drawCalls) {
        // The call that ends a test is already outside by this flag, so the condition below also
        // asks for a mode of None.
        inVertexTest = call.vertexTestMode == VertexTest::Begin || (inVertexTest && call.vertexTestMode != VertexTest::End);
        const bool nested = isNested(call, listDepth);
        if (!inVertexTest && call.vertexTestMode == VertexTest::None && nested && isSeeThrough(call, workload)) {
            if (moved.empty()) firstMoved = staying.size();
            moved.push_back(call);
        } else {
            staying.push_back(call);
            if (nested) behindSolid = staying.size();
        }
    }
    if (moved.empty()) return;

    moved = splitByDepth(workload, moved);
    // The block goes behind the last nested call that stays, but never before the place of the
    // first moved one. With A and C solid, B and D see-through, and E not nested, A B C D E
    // becomes A C B D E, where B and D stand for their sorted pieces.
    const auto place = std::ptrdiff_t(std::max(firstMoved, behindSolid));
    staying.insert(staying.begin() + place, moved.begin(), moved.end());
    projection.drawCalls.swap(staying);
}

void sortSeeThrough(Workload& workload, u32 listDepth)
{
    for (FramebufferPair& pair : workload.framebufferPairs)
        for (Projection& projection : pair.projections) {
            if (projection.type != Projection::Perspective || projection.drawCalls.size() < 2) continue;
            const std::size_t before = projection.drawCalls.size();
            sortProjection(workload, projection, listDepth);
            const u32 added = u32(projection.drawCalls.size() - before);
            // Both totals must follow the list, which is longer when calls were split.
            pair.drawCallCount += added;
            workload.drawCallCount += added;
        }
}

}
