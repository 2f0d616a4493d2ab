/*
 * Sorts the triangles of perspective projections by where their horizontal middle lies, relative
 * to the viewport. countTriangleSides goes through the workload's draw calls, has isWhole sort out
 * triangles that wouldn't show in full, and counts the rest in 60 bins that span three viewport
 * widths.
 */
#include "renderer/tools/dumps/triangle_sides.h"

#include <cmath>

namespace Vantor {

// Not those that the GPU clips, or shows only from behind.
static bool isWhole(const Workload& workload, const DrawCall& call, std::span<const u32> corners)
{
    constexpr f32 far = 4096;
    bool isFar = false;
    for (const u32 vertex : corners) {
        const auto [x, y, z, w] = workload.screenPositions[vertex];
        // Written with a negation so that a NaN in w fails as well.
        if (!(workload.transformedPositions[vertex][3] > 0) || std::isnan(x) || std::isnan(y)) return false;
        isFar |= std::abs(x) >= far || std::abs(y) >= far;
    }
    // Without culling both sides show, so the winding doesn't matter.
    if (isFar || !(call.geometryMode & call.cullBothMask)) return true;
    const Float4 &a = workload.screenPositions[corners[0]], &b = workload.screenPositions[corners[1]],
                 &c = workload.screenPositions[corners[2]];
    // Twice the signed area on the screen, whose sign tells the winding. A triangle without area
    // passes.
    return (b[1] - a[1]) * (c[0] - a[0]) - (c[1] - a[1]) * (b[0] - a[0]) >= 0;
}

std::optional<std::array<u32, 60>> countTriangleSides(const Workload& workload)
{
    std::array<u32, 60> bins{};
    bool isEmpty = true;
    const auto count = [&](const RSPViewport& viewport, std::span<const u32> corners) {
        const auto [least, most] =
            std::ranges::minmax(corners, {}, [&](u32 vertex) { return workload.screenPositions[vertex][0]; });
        const f32 middle = (workload.screenPositions[least][0] + workload.screenPositions[most][0]) / 2;
        const f32 half = std::abs(viewport.scale[0]);
        // Set before the bin is tested, so triangles that lie beyond the bins still give a result,
        // if one of zeros.
        isEmpty = false;
        // The left edge comes to 20 and the right edge to 40. With a scale and translation of 160,
        // a middle at 80 gives (0.25 + 1) * 20 = 25.
        const f32 bin = std::floor(((middle - viewport.translate[0] + half) / (2 * half) + 1) * 20);
        // Tested as a float, because a viewport without width gives infinity or NaN, which fail
        // here and must not be cast.
        if (bin >= 0 && bin < f32(bins.size())) ++bins[std::size_t(bin)];
    };
    for (const FramebufferPair& pair : workload.framebufferPairs)
        for (const Projection& projection : pair.projections) {
            if (projection.type != Projection::Perspective) continue;
            for (const DrawCall& call : projection.drawCalls)
                for (u32 i = 0; i < call.triangleCount; ++i) {
                    const auto corners = std::span(workload.faceIndices).subspan(call.firstFaceIndex + 3 * i, 3);
                    if (isWhole(workload, call, corners)) count(workload.viewports[projection.transformsIndex], corners);
                }
        }
    return isEmpty ? std::nullopt : std::optional(bins);
}

}
