/*
 * Turns the console's rectangle commands into draw calls of two triangles each, and keeps the
 * scissor that cuts them. Coordinates are quarter pixels, so the low two bits are the part within
 * a pixel. Fills and textured rectangles adjust their edges for the cycle mode and then share
 * drawRect, which places the rectangle, closes small gaps to the scissor, opens the call and notes
 * which texels it can reach.
 */
#include "renderer/record/state.h"

namespace Vantor {

// By what an anchor moves a coordinate: quarter pixels of the picture's width.
s32 RDP::originOffset(u16 origin) const { return origin < no_origin ? colorImage.width * origin >> 8 : 0; }

// Only x moves, and each side by its own origin, so a rectangle can widen. With a picture 320
// wide, an origin of 512 gives 320 * 512 >> 8 = 640 quarter pixels, which is 160 pixels.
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
    // Unlike std::clamp this is defined for bounds whose low exceeds their high: high wins.
    const auto limit = [](s32 value, s32 low, s32 high) { return std::min(std::max(value, low), high); };
    const FixedRect placed = anchor(move(rect, align.offset), align);
    scissor.top() = {{limit(placed.ulx, bounds.ulx, bounds.lrx), limit(placed.uly, bounds.uly, bounds.lry),
                      limit(placed.lrx, bounds.ulx, bounds.lrx), limit(placed.lry, bounds.uly, bounds.lry)},
                     mode,
                     align.leftOrigin,
                     align.rightOrigin};
    state.markChanged(DrawAttribute::Scissor);
}

void RDP::fillRectAligned(FixedRect rect, const RectAlign& align)
{
    // Tested on the edges as given, before the widening below can give an inverted rectangle some
    // area.
    if (anchor(rect, align).isEmpty()) return;
    // Such a rectangle includes its last pixels.
    if (otherMode.drawsWholePixels()) {
        // An edge of 1276, the start of pixel 319, becomes 1279, its last quarter.
        rect.lrx |= 3;
        rect.lry |= 3;
    }
    drawRect(rect, {}, align);
}

void RDP::texRectAligned(FixedRect rect, u8 tile, RectTexture texture, const RectAlign& align)
{
    state.setTexture({true, tile, 1});
    if (otherMode.cycle() == Cycle::Copy) {
        rect.lrx |= 3;
        rect.lry |= 3;
        // Mapping counts 1024 as one texel per pixel, so a copy step of 4096 becomes 1024.
        texture.dsdx = s16(texture.dsdx >> 2);  // the console copies four pixels at once
    }
    drawRect(rect, texture, align);
}

namespace {

// Where a texture lies on a rectangle, in texels.
class Mapping {
    const RectTexture& texture;
    f32 startT;

    // Starts are 1/32 texels and steps 1/1024. Start 64, step 512 and 10 pixels: (8192 + 20480) >>
    // 7 = 224, and 224 / 32 = 7 texels.
    static f32 at(s32 start, s32 step, s32 pixels) { return f32((start * 128 + pixels * step * 4) >> 7) / 32; }

public:
    // A rectangle that begins within a pixel reads from below its start.
    Mapping(const RectTexture& texture, s32 top) : texture(texture), startT(top & 3 ? f32(texture.dtdy >> 5) / 32 : 0) {}

    Float2 at(s32 x, s32 y) const
    {
        // In a flipped rectangle s advances downwards and t to the right.
        if (texture.flip) std::swap(x, y);
        return {at(texture.s, texture.dsdx, x), at(texture.t, texture.dtdy, y) + startT};
    }
};

// The GPU puts the corners where they belong, so that they fit a picture of any size.
void addCorners(Workload& workload, const Mapping& mapping, s32 width, s32 height)
{
    constexpr Float4 upper_left{-1, 1, 0, 1}, upper_right{1, 1, 0, 1}, lower_left{-1, -1, 0, 1}, lower_right{1, -1, 0, 1};
    const Float2 upperRight = mapping.at(width, 0), lowerLeft = mapping.at(0, height);
    workload.rdpTriPositions.insert(workload.rdpTriPositions.end(),
                                    {upper_left, upper_right, lower_left, lower_right, upper_right, lower_left});
    workload.rdpTriTexcoords.insert(workload.rdpTriTexcoords.end(), {mapping.at(0, 0), upperRight, lowerLeft,
                                                                     mapping.at(width, height), upperRight, lowerLeft});
    // All three lists grow by six, so an index names the same corner in each.
    workload.rdpTriColors.resize(workload.rdpTriColors.size() + 6);
}

// Games leave the last column or row out that the screen has.
void snap(s32& edge, s32 start, s32 scissorEdge)
{
    // Reaches one pixel either way: with the scissor at 1280, 1276 snaps and 1275 stays. The first
    // test keeps a rectangle from collapsing onto its own start.
    if (scissorEdge > start && std::abs(edge - scissorEdge) <= 4) edge = scissorEdge;
}

}

void RDP::drawRect(const FixedRect& given, const RectTexture& texture, const RectAlign& align)
{
    const FixedRect& visible = scissor->rect;
    FixedRect rect = given;
    if (otherMode.drawsWholePixels()) {
        rect.ulx &= ~3;
        rect.uly &= ~3;
    }
    rect = move(rect, align.offset);
    const FixedRect beforeSnap = anchor(rect, align);
    if (state.settings.fixLRWithScissor && !visible.isEmpty()) {
        snap(rect.lrx, rect.ulx, visible.lrx);
        snap(rect.lry, rect.uly, visible.lry);
    }
    // Anchored again, since the snap may have moved an edge.
    const FixedRect placed = anchor(rect, align);
    if (!placed.hasArea()) return;

    state.flush();
    state.beginGeometry(Projection::Rectangle, 0);
    FramebufferPair& pair = state.workload.pair();
    if (!visible.isEmpty()) {
        pair.bounds.include(visible);
        pair.addArea(placed.intersect(visible), otherMode);
    }

    DrawCall& call = state.call;
    call.minWorldIndex = call.maxWorldIndex = 0;
    call.rect = placed;
    call.rectBeforeSnap = beforeSnap;
    call.dsdx = texture.dsdx;
    call.dtdy = texture.dtdy;
    call.rectLeftOrigin = align.leftOrigin;
    call.rectRightOrigin = align.rightOrigin;
    call.rectFlags = rectFlags;
    call.triangleCount += 2;

    const Mapping mapping(texture, placed.uly);
    const s32 width = placed.width(1, 1), height = placed.height(1, 1);
    addCorners(state.workload, mapping, width, height);
    // With nothing cut off, two opposite corners span all texels used.
    if (visible.isEmpty() || visible.contains(placed)) {
        call.texcoords.include(mapping.at(0, 0));
        call.texcoords.include(mapping.at(width, height));
        return;
    }
    const FixedRect cut = placed.intersect(visible);
    if (cut.isEmpty()) return;
    // Mapping counts from the placed corner: a rectangle from pixel 10, cut at pixel 30, is asked
    // for x = 20.
    const s32 x = placed.left(1), y = placed.top(1);
    call.texcoords.include(mapping.at(cut.left(1) - x, cut.top(1) - y));
    call.texcoords.include(mapping.at(cut.right(1) - x, cut.bottom(1) - y));
}

}
