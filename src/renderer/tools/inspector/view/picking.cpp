#include "renderer/tools/inspector/view/picking.h"

#include "renderer/draw/targets/drawn_images.h"
#include "renderer/record/maths.h"

namespace Vantor {

namespace {

// Looks through one framebuffer pair, whose picture has the click at `pixel`.
class PairPicker {
    const Workload& workload;
    const std::optional<Matrix>& movement;
    const PictureScale picture;
    const Float2 pixel;
    Placer placer;

    Float4 cornerOf(const Projection& projection, const DrawCall& call, u32 number) const;
    std::optional<f32> findDepth(const Projection& projection, const DrawCall& call, const Placement& placement) const;
    bool coversRect(const DrawCall& call, const Placement& placement) const;

public:
    PairPicker(const Workload& workload, const FramebufferPair& pair, const PictureInWindow& shown, const PictureScale& picture,
               const Float2& pixel, const std::optional<Matrix>& movement)
        : workload(workload),
          movement(movement),
          picture(picture),
          pixel(pixel),
          placer(workload, pair, picture, shown.settings.consoleAspect)
    {}

    void begin(const Projection& projection) { placer.beginProjection(projection); }

    // From 0 near to 1 far; nothing when the call doesn't cover the pixel.
    std::optional<f32> pick(const Projection& projection, const DrawCall& call) const;
};

}

static bool contains(const rhi::Rect& area, const Float2& point)
{
    return point[0] >= f32(area.left) && point[0] < f32(area.right) && point[1] >= f32(area.top) && point[1] < f32(area.bottom);
}

// On the console's screen, with the depth, before the division by w. So one that lies behind the camera counts, too.
Float4 PairPicker::cornerOf(const Projection& projection, const DrawCall& call, u32 number) const
{
    if (!projection.usesIndexedVertices()) {
        const auto [x, y, z, w] = workload.rdpTriPositions[call.firstRdpTriVertex + number];
        return {x * w, y * w, z * w, w};
    }
    const u32 vertex = workload.faceIndices[call.firstFaceIndex + number];
    if (!movement || projection.type != Projection::Perspective) {
        const Float4& place = workload.screenPositions[vertex];
        const f32 w = workload.transformedPositions[vertex][3];
        return {place[0] * w, place[1] * w, place[2] * w, w};
    }
    const u32 index = projection.transformsIndex;
    const Matrix whole = workload.worldTransforms[workload.worldIndices[vertex]] * workload.viewTransforms[index] * *movement *
                         workload.projTransforms[index];
    const auto [x, y, z, w] = transform(workload.positions[vertex], whole);
    const RSPViewport& view = workload.viewports[index];
    return {x * view.scale[0] + w * view.translate[0], w * view.translate[1] - y * view.scale[1],
            z * view.scale[2] + w * view.translate[2], w};
}

// The point is a sum of the corners. It lies between them where no share is negative.
static std::optional<f32> depthAt(const std::array<Float4, 3>& corners, const Float2& point)
{
    const auto distance = [&](std::size_t corner, std::size_t axis) {
        return corners[corner % 3][axis] - point[axis] * corners[corner % 3][3];
    };
    Float3 shares;
    f32 z = 0, w = 0;
    for (std::size_t i = 0; i < 3; ++i) {
        shares[i] = distance(i + 1, 0) * distance(i + 2, 1) - distance(i + 2, 0) * distance(i + 1, 1);
        z += shares[i] * corners[i][2];
        w += shares[i] * corners[i][3];
    }
    const f32 depth = z / w;
    const bool isInside = std::ranges::all_of(shares, [&](f32 share) { return share / w >= 0; });
    return isInside && depth >= 0 && depth <= 1 ? std::optional(depth) : std::nullopt;
}

std::optional<f32> PairPicker::findDepth(const Projection& projection, const DrawCall& call, const Placement& placement) const
{
    const Float2 point = PixelMap(picture, placement).trace(pixel);
    for (u32 first = 0; first < 3 * call.triangleCount; first += 3) {
        const auto corner = [&](u32 i) { return cornerOf(projection, call, first + i); };
        if (const auto depth = depthAt({corner(0), corner(1), corner(2)}, point)) return depth;
    }
    return {};
}

bool PairPicker::coversRect(const DrawCall& call, const Placement& placement) const
{
    const f32 x = 2 * pixel[0] / picture.scaledWidth() - 1, y = 1 - 2 * pixel[1] / f32(picture.height);
    return std::abs(x - placement.screenOffset[0]) <= placement.screenScale[0] &&
           std::abs(y - placement.screenOffset[1]) <= placement.screenScale[1] && !call.rect.isEmpty();
}

std::optional<f32> PairPicker::pick(const Projection& projection, const DrawCall& call) const
{
    const f32 flatDepth = 1 - f32(call.callIndex) / f32(workload.drawCallCount);
    if (call.vertexTestMode != VertexTest::None) return {};
    if (call.isClear()) return contains(placer.placeClear(call), pixel) ? std::optional(flatDepth) : std::nullopt;
    const std::span tiles(workload.drawCallTiles.begin() + call.firstTile, call.tileCount);
    const Placement placement = placer.place(call, std::ranges::any_of(tiles, &DrawCallTile::usesTileCopy));
    if (!contains(placement.scissor, pixel)) return {};
    if (projection.type != Projection::Rectangle) return findDepth(projection, call, placement);
    return coversRect(call, placement) ? std::optional(flatDepth) : std::nullopt;
}

PictureScale PictureInWindow::scaleOf(const FramebufferPair& pair) const
{
    return shapePicture(pair, settings, maxTextureSize).place(pair.colorImage.width, settings);
}

std::vector<CallPlace> pickDrawCalls(const Workload& workload, const PictureInWindow& shown, const Float2& point,
                                     const std::optional<Matrix>& movement)
{
    const auto [width, height] = shown.vi.resolution();
    const auto [left, top, right, bottom] = shown.place;
    if (!width || !height || !contains(shown.place, point)) return {};
    const Float2 place{(point[0] - f32(left)) / f32(right - left) * f32(width),
                       (point[1] - f32(top)) / f32(bottom - top) * f32(height)};

    std::vector<std::pair<f32, CallPlace>> hits;
    for (u32 i = 0; i < workload.framebufferPairs.size(); ++i) {
        const FramebufferPair& pair = workload.framebufferPairs[i];
        if (!pair.drawColorArea.hasArea()) continue;
        const PictureScale picture = shown.scaleOf(pair);
        const f32 line = place[1] + f32(shown.vi.originLineOffset(pair.colorImage.address));
        PairPicker picker(workload, pair, shown, picture, {place[0] * picture.scale[0], line * picture.scale[1]}, movement);
        for (u32 k = 0; k < pair.projections.size(); ++k) {
            const Projection& projection = pair.projections[k];
            if (projection.scissor.isEmpty()) continue;
            picker.begin(projection);
            for (u32 call = 0; call < projection.drawCalls.size(); ++call)
                if (const auto depth = picker.pick(projection, projection.drawCalls[call]))
                    hits.push_back({*depth, {i, k, call}});
        }
    }
    std::ranges::stable_sort(hits, {}, &std::pair<f32, CallPlace>::first);
    std::vector<CallPlace> places;
    for (const auto& [depth, call] : hits) places.push_back(call);
    return places;
}

}
