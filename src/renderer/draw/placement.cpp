/*
 * Turns rectangles and views in the console's pixels into viewports, scissors and clip space
 * transforms for a picture that may be larger and wider. A Placer serves one framebuffer pair and
 * decides in its constructor whether the picture counts as widened. beginProjection must run
 * before place is called for a projection's draws, because it leaves behind the type, stretch,
 * offset, squeeze and bounds that place reads; placeClear needs only what the constructor set.
 */
#include "renderer/draw/placement.h"

#include "renderer/record/rsp/rsp.h"

#include <cmath>

namespace Vantor {

static bool isSet(u32 origin) { return origin < no_origin; }

// Origins run from 0 at the left edge to 1024 at the right, with 512 in the middle. Width 320,
// origin 1024 and strength 0.5 give 320 × 0.5 + 160 × 0.5 = 240.
static float placeOrigin(u32 origin, const PictureScale& picture)
{
    return float(picture.width * origin / 1024) * picture.originStrength +
           float(picture.width / 2) * (1 - picture.originStrength);
}

// On the side of its origin, so that what lies beside it stays beside it.
static float snapToConsolePixel(float edge, float step, float misalignment, u32 origin)
{
    // Both ways end at a multiple of step, less the misalignment. With step 4 and misalignment 1,
    // edge 10 goes down to 7 for a left origin and up to 11 for a right one.
    if (origin <= 512) return edge - std::fmod(edge, step) - misalignment;
    const float beyond = std::fmod(edge + misalignment, step);
    return beyond > 0 ? edge + step - beyond : edge - beyond;
}

static float scaleEdge(s32 edge, const PictureScale& picture, float squeeze, float anchor)
{
    return std::round(((float(edge) - anchor) * squeeze + anchor) * picture.scale[0]);
}

rhi::Rect scaleScissor(const FixedRect& rect, const PictureScale& picture, float squeeze, int misalignment, Origins origins)
{
    if (rect.isEmpty()) return {};
    // A scale below 0.5 would round to 0, and fmod with a step of 0 gives NaN.
    const float step = std::max(std::round(picture.scale[1]), 1.0f);
    const auto scale = [&](s32 edge, u32 origin) {
        const float anchor = isSet(origin) ? std::round(placeOrigin(origin, picture)) : float(picture.width / 2);
        const float scaled = scaleEdge(edge, picture, squeeze, anchor);
        return s32(isSet(origin) ? snapToConsolePixel(scaled, step, float(misalignment), origin) : scaled);
    };
    const auto scaleRow = [&](s32 row) { return s32(std::round(float(row) * picture.scale[1])); };
    return {scale(rect.ceilLeft(), origins.left), scaleRow(rect.ceilTop()), scale(rect.ceilRight(), origins.right),
            scaleRow(rect.ceilBottom())};
}

rhi::Viewport scaleViewport(const FixedRect& rect, const PictureScale& picture, float squeeze, float misalignment,
                            Origins origins)
{
    const auto scale = [&](s32 edge, u32 origin) {
        const float anchor = isSet(origin) ? placeOrigin(origin, picture) : float(picture.width) / 2;
        const float scaled = scaleEdge(edge, picture, squeeze, anchor);
        return isSet(origin) ? snapToConsolePixel(scaled, picture.scale[1], misalignment, origin) : scaled;
    };
    const float left = scale(rect.ceilLeft(), origins.left), right = scale(rect.ceilRight(), origins.right);
    const float top = std::round(float(rect.ceilTop()) * picture.scale[1]);
    const float bottom = std::round(float(rect.ceilBottom()) * picture.scale[1]);
    return {left, top, right - left, bottom - top};
}

// This is the clip space transform written in pixels. Scale 0.75 and offset 0 in a picture 1280
// pixels wide move the left edge to (1 - 0.75) × 1280 / 2 = 160. The vertical offset is subtracted
// because clip space points up while rows count down.
PixelMap::PixelMap(const PictureScale& picture, const Placement& placement)
    : scale{picture.scale[0] * placement.screenScale[0], picture.scale[1] * placement.screenScale[1]},
      offset{(1 - placement.screenScale[0] + placement.screenOffset[0]) * picture.scaledWidth() / 2,
             (1 - placement.screenScale[1] - placement.screenOffset[1]) * float(picture.height) / 2}
{}

Placer::Placer(const Workload& workload, const FramebufferPair& pair, const PictureScale& picture, float consoleAspect)
    : workload(workload), pair(pair), picture(picture)
{
    // Only what has the shape of the console's screen fills a wider one.
    const float aspect = float(pair.bounds.touchedWidth()) / float(pair.bounds.touchedHeight());
    if (std::abs(aspect / consoleAspect - 1) < 0.1f) widening = picture.scale[0] / picture.scale[1];
}

bool Placer::spansPicture(const FixedRect& rect) const { return rect.ulx <= pair.bounds.ulx && rect.lrx >= pair.bounds.lrx; }

void Placer::beginProjection(const Projection& projection)
{
    type = projection.type;
    offset = 0;
    squeeze = 1 / widening;
    stretch = projection.usesIndexedVertices() ? 1 : squeeze;  // what has no view stays in the middle
    if (projection.usesIndexedVertices()) placeViewport(projection);
}

// There are three cases: a landscape view across the whole picture without a left origin fills it,
// a view with two different origins is stretched between them, and any other is narrowed and moves
// with its left origin. keepShape then adjusts the result, so it has to come after them.
void Placer::placeViewport(const Projection& projection)
{
    const u32 index = projection.transformsIndex;
    const RSPViewport& viewport = workload.viewports[index];
    Origins origins{workload.viewportLeftOrigins[index], workload.viewportRightOrigins[index]};
    const FixedRect area = computeViewportRect(viewport, workload.clipRatios[index]),
                    visible = area.intersect(projection.scissor);

    const auto [sx, sy] = picture.scale;
    const float width = float(picture.width), half = picture.scaledWidth() / 2, strength = picture.originStrength;
    if (!visible.isEmpty() && spansPicture(visible) && origins.left == no_origin &&
        visible.coveredWidth() > visible.coveredHeight()) {
        squeeze = 1;
    } else if (isSet(origins.left) && isSet(origins.right) && origins.left != origins.right) {
        const auto place = [&](u32 origin) { return float(origin) * width / 1024 * strength + width / 2 * (1 - strength); };
        const float left = place(origins.left), right = place(origins.right), size = 2 * std::abs(viewport.scale[0]);
        const float start = viewport.translate[0] - size / 2;
        // Take width 320, scale {4, 3}, full strength and a view of columns 0 to 160 between
        // origins 0 and 1024. Stretch becomes 1.25 and the offset 0.25, so the view covers pixels
        // 0 to 800 of 1280. The 480 that remain are its old distance of 160 columns at scale 3.
        stretch = (size > 0 ? (right - left) * (widening - 1) / size + 1 : 1) / widening;
        offset = (sy * (left * widening + start - left) - sx * start * stretch) / half + stretch - 1;
    } else {
        stretch = sy / sx;
        const float border = (sx - sy) * width / 2;
        // Offsets count in halves of the picture. With scale {4, 3}, width 320 and full strength,
        // origin 0 gives -160 / 640 = -0.25, which puts the narrowed view at the left edge.
        if (isSet(origins.left)) offset = (float(origins.left) / 512 - 1) * border * strength / half;
    }
    keepShape(index);

    // Unless both origins are set, both edges use the left one, so they share an anchor and a way
    // to snap.
    if (!isSet(origins.left) || !isSet(origins.right)) origins.right = origins.left;
    const rhi::Viewport scaled = scaleViewport(area, picture, squeeze, 0, origins);
    bounds = {s32(std::floor(scaled.x)), s32(std::floor(scaled.y)), s32(std::ceil(scaled.x + scaled.width)),
              s32(std::ceil(scaled.y + scaled.height))};
}

// What stands in a stretched view is drawn narrower again, around the view's middle, so more is seen at its sides.
void Placer::keepShape(u32 transformsIndex)
{
    enum : u8 { Estimated = 0, Widened = 2 };  // what a list may say about it; anything else leaves the view stretched
    const u8 wish = workload.groupOfViewProj(transformsIndex).aspect;
    const float unwidening = picture.scale[1] / picture.scale[0];
    const float kept = wish == Estimated ? unwidening : wish == Widened ? unwidening * stretch : stretch;
    const float middle = 2 * workload.viewports[transformsIndex].translate[0] / float(picture.width) - 1;
    // The view's middle must land where it did before. Around column 240 of 320 it is 0.5 in clip
    // space, so going from a stretch of 1 to 0.75 adds 0.125 to the offset.
    offset += (stretch - kept) * middle;
    stretch = kept;
}

Placement Placer::placeRect(const DrawCall& call, bool samplesCopy) const
{
    const Origins origins{call.rectLeftOrigin, call.rectRightOrigin};
    const bool fillsPicture = origins.left == no_origin && origins.right == no_origin && spansPicture(call.rect);
    // The flags win. Without one, a rectangle is squeezed unless it fills the picture's width or
    // samples a copy.
    const bool isSqueezed = call.rectFlags == RectPlacement::AlwaysSqueezed ||
                            (!samplesCopy && !fillsPicture && call.rectFlags != RectPlacement::NeverSqueezed);
    const float rectSqueeze = isSqueezed ? squeeze : 1, misalignment = isSqueezed ? picture.misalignment : 0;

    const rhi::Viewport rect = scaleViewport(call.rect, picture, rectSqueeze, misalignment, origins);
    const float width = picture.scaledWidth(), height = float(picture.height);
    return {{rect.width / width, rect.height / height},
            {(2 * rect.x + rect.width) / width - 1, 1 - (2 * rect.y + rect.height) / height},
            scaleScissor(call.scissor.rect, picture, rectSqueeze, int(misalignment),
                         {call.scissor.leftOrigin, call.scissor.rightOrigin}),
            rect.x,
            picture.scale[0] * rectSqueeze};
}

void Placer::mirror(Placement& placement, DrawCall::Beside side) const
{
    const rhi::Rect screen = scaleScissor({0, 0, 4 * s32(picture.width), 4}, picture, 1 / widening, 0, {});
    const float edge = float(side == DrawCall::Left ? screen.left : screen.right);
    placement.screenScale[0] *= -1;
    // A reflection about the edge e in clip space maps x to 2e - x. Here e = 2 × edge / width - 1,
    // so edge 160 of 1280 turns offset 0 into -1.5, and the point at -0.75, which is the edge
    // itself, stays put.
    placement.screenOffset[0] = 4 * edge / picture.scaledWidth() - 2 - placement.screenOffset[0];
    placement.rectLeft = 2 * edge - placement.rectLeft;
    placement.scissor.left = side == DrawCall::Left ? 0 : screen.right;
    placement.scissor.right = side == DrawCall::Left ? screen.left : s32(std::ceil(picture.scaledWidth()));
}

Placement Placer::place(const DrawCall& call, bool samplesCopy) const
{
    Placement result;
    if (type == Projection::Rectangle) {
        result = placeRect(call, samplesCopy);
    } else {
        result = {{stretch, 1},
                  {offset, 0},
                  scaleScissor(call.scissor.rect, picture, squeeze, 0, {call.scissor.leftOrigin, call.scissor.rightOrigin})};
    }
    // Other types must not be cut here, because the bounds may still be those of an earlier
    // projection's view.
    if (type == Projection::Perspective || type == Projection::Orthographic) {
        rhi::Rect& scissor = result.scissor;
        scissor = {std::max(scissor.left, bounds.left), std::max(scissor.top, bounds.top),
                   std::min(scissor.right, bounds.right), std::min(scissor.bottom, bounds.bottom)};
    }
    // Mirroring replaces the scissor's left and right with the strip beside the screen, so it has
    // to follow the cut to the view.
    if (call.beside) mirror(result, call.beside);

    // The console's pixels have their middle at whole numbers. With several samples, edges that lie there would cover half of a
    // pixel, so the shader moves textures instead.
    if (workload.renderParams[call.callIndex].flags >> renderSampleCountShift & 3) return result;
    // Clip space is 2 wide, so 1 / width is half a pixel. The row's shift is negative to move
    // down.
    if (!call.beside) result.screenOffset[0] += 1 / picture.scaledWidth();
    result.screenOffset[1] -= 1 / float(picture.height);
    return result;
}

// A clear across the whole picture isn't squeezed and so covers the widened sides too.
rhi::Rect Placer::placeClear(const DrawCall& call) const
{
    const bool isWhole = spansPicture(call.rect);
    const bool meetsViews = isWhole || call.beside;  // which lie between the console's pixels
    return scaleScissor(call.rect, picture, isWhole ? 1 : 1 / widening, meetsViews ? 0 : int(picture.misalignment),
                        {call.rectLeftOrigin, call.rectRightOrigin});
}

}
