/*
 * Turns triangles given as vertex slots into indexed triangles of the current draw call, and notes
 * which part of the screen each may touch. Slots are resolved to workload vertices first, so later
 * loads into a slot don't affect what is recorded. The vertices must have been projected by then,
 * as the bounds are taken from their screen positions.
 */
#include "renderer/record/limits.h"
#include "renderer/record/rsp/rsp.h"

#include <cmath>

namespace Vantor {

void RSP::drawTriangle(u32 a, u32 b, u32 c)
{
    std::array<u32, 3> vertices;
    const std::array slots{a, b, c};
    for (std::size_t i = 0; i < 3; ++i) {
        if (slots[i] >= vertex_slots || vertexIndices[slots[i]] == no_vertex) return;
        vertices[i] = vertexIndices[slots[i]];
    }
    if (!drawIndexedTriangle(vertices)) return;
    // Marked when the triangle was really added. copyUsedVertex relies on this to decide whether
    // an edit needs a vertex of its own.
    for (const u32 slot : slots) usedVertices.set(slot);
}

// The test lies between two draw calls, each of a triangle that is only a point.
void RSP::beginVertexDepthTest(u32 slot)
{
    if (slot >= vertex_slots || vertexIndices[slot] == no_vertex || !cursor.spend(cost_of_vertex_test)) return;
    drawVertexTest(VertexTest::Begin, vertexIndices[slot]);
    usedVertices.set(slot);
}

void RSP::endVertexDepthTest()
{
    // The vertex comes from the draw state, because its slot may have been loaded anew since the
    // test began.
    const u32 vertex = calls.setup().vertexTestIndex;
    if (vertex < workload.positions.size()) drawVertexTest(VertexTest::End, vertex);
}

void RSP::drawVertexTest(VertexTest mode, u32 vertex)
{
    DrawState& draw = calls.change(DrawAttribute::Extended);
    draw.vertexTestMode = mode;
    draw.vertexTestIndex = vertex;
    drawIndexedTriangle({vertex, vertex, vertex});
    // The mode is put back for the triangles that follow. The index stays, for endVertexDepthTest
    // to read.
    calls.change(DrawAttribute::Extended).vertexTestMode = VertexTest::None;
}

bool RSP::drawIndexedTriangle(std::array<u32, 3> vertices)
{
    const u32 culling = geometryMode() & constants.cullBoth;
    if (culling && culling == constants.cullBoth) return false;
    // Swapping two corners reverses the winding, so extendAreas can use one sign for both kinds of
    // culling.
    if (culling && culling == constants.cullFront)
        std::swap(vertices[1], vertices[2]);  // a flat one has its first corner's colour

    // A plain perspective looks along an axis of its own.
    const Matrix& lens = projection->lens;
    const bool isPerspective = lens[3][3] == 0 && std::abs(lens[1][1]) > 1e-6f;
    calls.setTexture(texture);
    calls.addTriangle(isPerspective ? Projection::Perspective : Projection::Orthographic, viewProjIndex, vertices);
    extendAreas(vertices);
    return true;
}

// Notes where the triangle lies on the screen, as far as that is known before the GPU clips it.
void RSP::extendAreas(const std::array<u32, 3>& vertices)
{
    calls.addViewportArea(viewportArea);

    constexpr f32 far = 4096, farthest = 8192;
    int behind = 0;
    bool unknown = false, isFar = false;
    std::array<Float2, 3> points;
    for (std::size_t i = 0; i < 3; ++i) {
        const auto [x, y, z, w] = workload.screenPositions[vertices[i]];
        points[i] = {x, y};
        // Tested before the screen position, which means nothing for a vertex with such a w.
        if (workload.transformedPositions[vertices[i]][3] <= 0) ++behind;
        else if (std::isnan(x) || std::isnan(y)) unknown = true;
        else if (std::abs(x) >= far || std::abs(y) >= far) isFar = true;
    }
    if (behind == 3) return;
    // With a corner behind the viewer or without a position, the corners don't bound the triangle,
    // so the whole clip area is taken.
    const bool isPartial = behind || unknown;
    if (!isPartial && !isFar && geometryMode() & constants.cullBoth) {
        const auto [a, b, c] = points;
        // Corners (0, 0), (0, 10), (10, 0) give 100 and stay. Zero stays as well, as for the point
        // triangles of a vertex test.
        if (!((b[1] - a[1]) * (c[0] - a[0]) - (c[1] - a[1]) * (b[0] - a[0]) >= 0)) return;
    }

    FixedRect area = clipArea;
    if (!isPartial) {
        area = {};
        for (const auto [x, y] : points) {
            const f32 left = std::clamp(x, -farthest, farthest), top = std::clamp(y, -farthest, farthest);
            // Areas are in quarter pixels. A triangle from x 10.3 to 10.6 gives 41 on the left
            // and, rounded up to a whole pixel, 44 on the right.
            area.ulx = std::min(area.ulx, s32(left * 4));
            area.uly = std::min(area.uly, s32(top * 4));
            area.lrx = std::max(area.lrx, s32(std::ceil(left)) * 4);
            area.lry = std::max(area.lry, s32(std::ceil(top)) * 4);
        }
    }
    calls.addArea(area.intersect(clipArea));
}

}
