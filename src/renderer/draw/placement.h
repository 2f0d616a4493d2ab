// Where things go in a picture that is larger than the console's, and perhaps wider.
#pragma once

#include "guest/extended_commands.h"
#include "renderer/record/workload.h"
#include "rhi/command_list.h"

namespace Vantor {

struct PictureScale {
    u32 width = 0;       // of the console's picture
    Float2 scale{1, 1};  // from there to the pixels that are drawn; a wider picture has a greater horizontal one
    u32 height = 0;      // in pixels that are drawn
    float misalignment = 0;
    float originStrength = 1;  // 0 leaves everything in the middle, 1 moves things with the edge that they are anchored to

    float scaledWidth() const { return float(width) * scale[0]; }
};

// In one direction, edges are squeezed towards their anchor, and those that have an origin snap to whole console pixels.
rhi::Rect scaleScissor(const FixedRect& rect, const PictureScale& picture, float squeeze, int misalignment, Origins origins);
rhi::Viewport scaleViewport(const FixedRect& rect, const PictureScale& picture, float squeeze, float misalignment,
                            Origins origins);

// What a draw call's shader and the GPU need to know.
struct Placement {
    Float2 screenScale{1, 1}, screenOffset{0, 0};
    rhi::Rect scissor{};
    float rectLeft = 0, pixelWidth = 1;  // see RasterParams
};

// From the console's pixels to those that are drawn.
struct PixelMap {
    Float2 scale, offset;

    PixelMap(const PictureScale& picture, const Placement& placement);
    Float2 place(const Float2& point) const { return {point[0] * scale[0] + offset[0], point[1] * scale[1] + offset[1]}; }
    Float2 trace(const Float2& pixel) const { return {(pixel[0] - offset[0]) / scale[0], (pixel[1] - offset[1]) / scale[1]}; }
};

// Places the draw calls of a framebuffer pair.
class Placer {
    const Workload& workload;
    const FramebufferPair& pair;
    const PictureScale picture;
    float widening = 1;  // of the pair's picture against the console's shape

    // Of the projection.
    Projection::Type type = Projection::Unknown;
    float stretch = 1, offset = 0, squeeze = 1;
    rhi::Rect bounds{};

    bool spansPicture(const FixedRect& rect) const;
    void placeViewport(const Projection& projection);
    void keepShape(u32 transformsIndex);
    Placement placeRect(const DrawCall& call, bool samplesCopy) const;
    void mirror(Placement& placement, DrawCall::Beside side) const;

public:
    Placer(const Workload& workload, const FramebufferPair& pair, const PictureScale& picture, float consoleAspect);

    void beginProjection(const Projection& projection);
    Placement place(const DrawCall& call, bool samplesCopy) const;
    rhi::Rect placeClear(const DrawCall& call) const;
};

}
