/*
 * Places scissors and rectangles on the screen and finds which texels a rectangle shows. The fill
 * and texture commands first adapt the right and lower edges to the cycle, then share drawRect,
 * which moves, snaps and anchors the rectangle, and cuts it in fill mode. Texture coordinates come
 * last, since they are counted from the rectangle's final place. The scissor has to be set before
 * the rectangle, because snapping, cutting and the visible texels depend on it.
 */
#include "renderer/record/rdp/rdp.h"

namespace Vantor {

// By what an anchor moves a coordinate: quarter pixels of the picture's width.
s32 RDP::originOffset(u16 origin) const { return origin < no_origin ? calls.setup().colorImage.width * origin >> 8 : 0; }

// Each side has its own anchor, so a rectangle can stretch. For a picture 320 wide, an origin of
// 512 adds 320 * 512 >> 8 = 640 quarter pixels, or half the width.
FixedRect RDP::anchor(const FixedRect& rect, const RectAlign& align) const
{
    return {rect.ulx + originOffset(align.leftOrigin), rect.uly, rect.lrx + originOffset(align.rightOrigin), rect.lry};
}

static FixedRect move(const FixedRect& rect, const FixedRect& offset)
{
    return {rect.ulx + offset.ulx, rect.uly + offset.uly, rect.lrx + offset.lrx, rect.lry + offset.lry};
}

void RDP::setScissorAligned(u8 mode, const FixedRect& rect, const RectAlign& align)
{
    const FixedRect& bounds = align.bounds;
    // The upper bound is applied last, so it wins if the bounds are the wrong way round.
    const auto limit = [](s32 value, s32 low, s32 high) { return std::min(std::max(value, low), high); };
    const FixedRect placed = anchor(move(rect, align.offset), align);
    calls.change(DrawAttribute::Scissor).scissor = {
        {limit(placed.ulx, bounds.ulx, bounds.lrx), limit(placed.uly, bounds.uly, bounds.lry),
         limit(placed.lrx, bounds.ulx, bounds.lrx), limit(placed.lry, bounds.uly, bounds.lry)},
        mode,
        align.leftOrigin,
        align.rightOrigin};
}

void RDP::fillRectAligned(FixedRect rect, const RectAlign& align)
{
    // Tested before the edges are rounded: one from 40 to 40 is not empty, and becomes 40 to 43
    // below, which covers a pixel.
    if (anchor(rect, align).isEmpty()) return;
    // Such a rectangle includes its last pixels.
    if (otherMode().drawsWholePixels()) {
        rect.lrx |= 3;
        rect.lry |= 3;
    }
    drawRect(rect, {}, align);
}

void RDP::texRectAligned(FixedRect rect, u8 tile, RectTexture texture, const RectAlign& align)
{
    calls.setTexture({true, tile, 1});
    if (otherMode().cycle() == Cycle::Copy) {
        rect.lrx |= 3;
        rect.lry |= 3;
        // Only along a row: 4096, four texels a step, becomes 1024, one texel a pixel. The step
        // between rows stays.
        texture.dsdx = s16(texture.dsdx >> 2);  // the console copies four pixels at once
    }
    drawRect(rect, texture, align);
}

namespace {

// Where a texture lies on a rectangle, in texels.
class Mapping {
    const RectTexture& texture;
    f32 startT;

    // The start is in 32nds of a texel, the step in 1024ths. A start of 64 and a step of 512 give
    // (8192 + 6144) >> 7 = 112 after three pixels, which is texel 3.5. The shift rounds down to a
    // 32nd.
    static f32 at(s32 start, s32 step, s32 pixels) { return f32((start * 128 + pixels * step * 4) >> 7) / 32; }

public:
    // A rectangle that begins within a pixel reads from below its start.
    Mapping(const RectTexture& texture, s32 top) : texture(texture), startT(top & 3 ? f32(texture.dtdy >> 5) / 32 : 0) {}

    Float2 at(s32 x, s32 y) const
    {
        if (texture.flip) std::swap(x, y);
        return {at(texture.s, texture.dsdx, x), at(texture.t, texture.dtdy, y) + startT};
    }
};

RectTexcoords findTexcoords(const RectTexture& texture, const FixedRect& rect, const FixedRect& scissor)
{
    const Mapping mapping(texture, rect.uly);
    const s32 width = rect.coveredWidth(), height = rect.coveredHeight();
    RectTexcoords texcoords{mapping.at(0, 0), mapping.at(width, 0), mapping.at(0, height), mapping.at(width, height), {}};
    // An empty scissor counts as none here.
    const FixedRect cut = scissor.isEmpty() ? rect : rect.intersect(scissor);
    if (cut.isEmpty()) return texcoords;
    // Pixels are counted from the first one whose upper left corner is covered, as in
    // coveredWidth(). If the scissor hides ten columns, the visible part begins ten steps into the
    // texture.
    const s32 x = rect.ceilLeft(), y = rect.ceilTop();
    texcoords.visible.include(mapping.at(cut.ceilLeft() - x, cut.ceilTop() - y));
    texcoords.visible.include(mapping.at(cut.ceilRight() - x, cut.ceilBottom() - y));
    return texcoords;
}

// Games leave the last column or row out that the screen has.
void snap(s32& edge, s32 start, s32 scissorEdge)
{
    // Four quarter pixels are one pixel, either way: 1276 and 1284 both become 1280. The first
    // test keeps the edge from landing on or before the rectangle's start.
    if (scissorEdge > start && std::abs(edge - scissorEdge) <= 4) edge = scissorEdge;
}

}

// The GPU clears what is filled without a scissor. Where that cuts it, its edge lies where the scissor's does.
static void cut(RectPlacement& placement, const Scissor& scissor)
{
    const FixedRect whole = placement.rect;
    placement.rect = whole.intersect(scissor.rect);
    // A side takes the scissor's anchor only if the scissor moved it; otherwise it keeps its own.
    if (placement.rect.ulx > whole.ulx) placement.rectLeftOrigin = scissor.leftOrigin;
    if (placement.rect.lrx < whole.lrx) placement.rectRightOrigin = scissor.rightOrigin;
}

void RDP::drawRect(FixedRect rect, const RectTexture& texture, const RectAlign& align)
{
    const FixedRect& visible = calls.setup().scissor.rect;
    if (otherMode().drawsWholePixels()) {
        rect.ulx &= ~3;
        rect.uly &= ~3;
    }
    rect = move(rect, align.offset);
    if (settings.enhancement.rectFixLrWithScissor && !visible.isEmpty()) {
        snap(rect.lrx, rect.ulx, visible.lrx);
        snap(rect.lry, rect.uly, visible.lry);
    }
    RectPlacement placement{anchor(rect, align), texture.dsdx, texture.dtdy, align.leftOrigin, align.rightOrigin, rectFlags};
    if (otherMode().cycle() == Cycle::Fill) cut(placement, calls.setup().scissor);
    // Last, because the cut can leave nothing. The texture is laid out from the rectangle as
    // placed, after the cut.
    if (placement.rect.hasArea()) calls.addRectangle(placement, findTexcoords(texture, placement.rect, visible));
}

}
