/*
 * Finds the rectangle of picture pixels that one draw call can change. findBounds has the placer
 * place the call, feeds points of the call in console pixels to Bounds, and takes the rounded
 * result from it, limited to the scissor. Triangles with indexed vertices go through
 * TriangleBounds, which cuts off what lies behind the near plane before it passes points on. A
 * clear skips this and is its own placed rectangle, cut to the picture.
 */
#include "renderer/tools/dumps/draw_bounds.h"

#include <cmath>

namespace Vantor {

// The result can have left beyond right, or top beyond bottom, when the area lies outside the
// picture. Callers have to test for that.
static rhi::Rect cut(const rhi::Rect& area, const PictureScale& picture)
{
    return {std::max(area.left, 0), std::max(area.top, 0), std::min(area.right, s32(picture.scaledWidth())),
            std::min(area.bottom, s32(picture.height))};
}

namespace {

// Grows a box around the points given to include, and find turns it into whole pixels.
class Bounds {
    const PictureScale& picture;
    const Placement& placement;
    // Built from the two references above it, so it has to be declared after them.
    const PixelMap map{picture, placement};
    // Inside out at first, so that the first point sets both ends.
    Float2 low{INFINITY, INFINITY}, high{-INFINITY, -INFINITY};

public:
    Bounds(const PictureScale& picture, const Placement& placement) : picture(picture), placement(placement) {}

    // A point in the console's pixels.
    void include(const Float2& point)
    {
        constexpr f32 middle = 0.5f;  // of a pixel: the console has it at a whole number
        const Float2 placed = map.place(point);
        for (std::size_t i = 0; i < 2; ++i) {
            // A NaN in placed loses this comparison and leaves the old limit, because it is the
            // second argument.
            low[i] = std::min(low[i], placed[i] - middle);
            high[i] = std::max(high[i], placed[i] - middle);
        }
    }

    rhi::Rect find() const
    {
        constexpr f32 error = 1 / 64.0f;  // of the arithmetic
        const rhi::Rect scissor = cut(placement.scissor, picture);
        // Also keeps the clamps below valid, which need first to be no greater than last.
        if (scissor.left >= scissor.right || scissor.top >= scissor.bottom) return {};
        // No point was counted, so nothing narrows the call down and the whole scissor is taken.
        if (!(low[0] <= high[0])) return scissor;
        const auto outwards = [&](std::size_t axis, s32 first, s32 last) {
            // Clamped before the cast, since a huge float doesn't fit an s32. The error keeps an
            // edge that is a hair off from taking in another pixel: 9.99 becomes 10.006 and begins
            // at 10, and 20.01 becomes 19.994 and ends at 20.
            return std::pair(s32(std::floor(std::clamp(low[axis] + error, f32(first), f32(last)))),
                             s32(std::ceil(std::clamp(high[axis] - error, f32(first), f32(last)))));
        };
        const auto [left, right] = outwards(0, scissor.left, scissor.right);
        const auto [top, bottom] = outwards(1, scissor.top, scissor.bottom);
        return {left, top, right, bottom};
    }
};

// Of a projection's triangles, as far as they lie before the camera.
class TriangleBounds {
    const Workload& workload;
    const RSPViewport& viewport;
    Bounds& bounds;

    void includeClipped(const Float4& point)
    {
        // Dividing by a w of zero or less would mirror the point or send it to infinity.
        if (point[3] > 0)
            bounds.include({viewport.translate[0] + viewport.scale[0] * point[0] / point[3],
                            viewport.translate[1] - viewport.scale[1] * point[1] / point[3]});
    }

public:
    TriangleBounds(const Workload& workload, const Projection& projection, Bounds& bounds)
        : workload(workload), viewport(workload.viewports[projection.transformsIndex]), bounds(bounds)
    {}

    void include(std::span<const u32> corners)
    {
        const auto distance = [&](u32 vertex) {
            const Float4& point = workload.transformedPositions[vertex];
            return point[2] + point[3];
        };
        // With z + w above zero at each corner nothing needs cutting, and the screen positions can
        // be used as they are.
        if (std::ranges::all_of(corners, [&](u32 vertex) { return distance(vertex) > 0; })) {
            for (const u32 vertex : corners)
                bounds.include({workload.screenPositions[vertex][0], workload.screenPositions[vertex][1]});
            return;
        }
        // Walks the edges, keeps the corners in front, and adds a point where an edge passes
        // through the plane.
        for (std::size_t i = 0; i < corners.size(); ++i) {
            const u32 from = corners[i], to = corners[(i + 1) % corners.size()];
            const Float4 &start = workload.transformedPositions[from], &end = workload.transformedPositions[to];
            const f32 before = distance(from), after = distance(to);
            if (before > 0) includeClipped(start);
            if ((before > 0) == (after > 0)) continue;
            Float4 crossing;
            // The signs differ here, so the divisor isn't zero. With 3 before and -1 after, the
            // crossing is 3/4 of the way along, where z + w is 0.
            for (std::size_t k = 0; k < 4; ++k) crossing[k] = start[k] + (end[k] - start[k]) * before / (before - after);
            includeClipped(crossing);
        }
    }
};

}

rhi::Rect findBounds(const Workload& workload, const PictureScale& picture, const Placer& placer, const Projection& projection,
                     const DrawCall& call)
{
    if (call.isClear()) return cut(placer.placeClear(call), picture);
    const std::span tiles = std::span(workload.drawCallTiles).subspan(call.firstTile, call.tileCount);
    const Placement placement = placer.place(call, std::ranges::any_of(tiles, &DrawCallTile::usesTileCopy));
    Bounds bounds(picture, placement);
    if (projection.type == Projection::Rectangle) {
        bounds.include({0, 0});
        // The height is already scaled, unlike the width, so it is divided to get back to the
        // console's lines.
        bounds.include({f32(picture.width), f32(picture.height) / picture.scale[1]});
    } else if (projection.usesIndexedVertices()) {
        TriangleBounds triangles(workload, projection, bounds);
        for (u32 i = 0; i < call.triangleCount; ++i)
            triangles.include(std::span(workload.faceIndices).subspan(call.firstFaceIndex + 3 * i, 3));
    } else {
        for (const Float4& corner : std::span(workload.rdpTriPositions).subspan(call.firstRdpTriVertex, 3 * call.triangleCount))
            bounds.include({corner[0], corner[1]});
    }
    return bounds.find();
}

}
