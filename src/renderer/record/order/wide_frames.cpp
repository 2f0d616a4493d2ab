/*
 * Gives what a frame draws its place in a window wider than the console's picture.
 * arrangeForWideWindow wraps each framebuffer pair that has something to show in a WideFrame and
 * runs its steps in order. They change the pair's draw calls in place; where one call becomes
 * several, redraw rebuilds the list and keeps the counts of pair and workload in step. An origin,
 * once set, marks a rectangle or scissor as placed, so later steps leave it alone. Black bars come
 * last, on the last pair shown.
 */
#include "renderer/record/order/wide_frames.h"

#include "renderer/record/limits.h"
#include "renderer/record/order/hud_clusters.h"
#include "renderer/record/rdp/rdp.h"

#include <array>
#include <cmath>

namespace Vantor {

using Sides = FrameNotes::Sides;

// Origins are shares of the picture's width in 1024ths, so 0 is its left edge.
constexpr u16 middle_of_picture = 512, right_of_picture = 1024;

namespace {

// What is drawn into one picture.
class WideFrame {
    using Calls = std::vector<DrawCall>;

    Workload& workload;
    const FrameNotes& notes;
    FramebufferPair& pair;
    const s32 width;

    u16 originAt(s32 x) const;
    void anchorEdges(const FixedRect& rect, u16& left, u16& right) const;
    void shareViewport(u32 index);
    bool isMenu(const FixedRect& bounds) const;
    void placeMenu(std::span<DrawCall* const> calls) const;
    u16 originOfCluster(const FixedRect& bounds) const;

    bool reachesBothSides(const FixedRect& rect) const;
    bool isGround(const DrawCall& call) const;
    std::vector<bool> findPictures(const Projection& projection) const;
    bool fillsView(const Projection& projection, const DrawCall& call) const;

    template <class Draw> void redraw(Projection& projection, const std::vector<bool>& chosen, const Draw& draw);
    void drawOnPanel(const DrawCall& call, Calls& drawn);
    void drawBeside(const DrawCall& call, bool atRight, Calls& drawn);
    u32 addCorners(const DrawCall& call, f32 left, f32 right);

public:
    WideFrame(Workload& workload, FramebufferPair& pair)
        : workload(workload), notes(workload.notes), pair(pair), width(s32(pair.colorImage.width))
    {}

    void shareWidth();
    void fillPanel();
    void placeHud();
    void placeBackgrounds();
    void blackenSides();
};

}

static void anchor(std::span<DrawCall* const> calls, u16 origin)
{
    for (DrawCall* const call : calls) call->rectLeftOrigin = call->rectRightOrigin = origin;
}

static bool isTextured(const DrawCall& call) { return call.tileCount > 0; }

// Rounded up, so that its whole pixels are x again.
u16 WideFrame::originAt(s32 x) const
{
    const s32 widened = notes.widened > 0 ? notes.widened : width;
    // In a picture 320 wide, x = 1 is 3.2 shares and becomes 4, which leads back to 1.25 and so to
    // pixel 1; 3 would lead to 0.94 and pixel 0. What lies outside the picture is held to 0 or
    // 1024.
    return u16(std::clamp((x * right_of_picture + widened - 1) / widened, 0, s32(right_of_picture)));
}

void WideFrame::anchorEdges(const FixedRect& rect, u16& left, u16& right) const
{
    // One origin that is set is enough to leave both alone, so a second pass over the same call
    // changes nothing.
    if (left != no_origin || right != no_origin || rect.isEmpty()) return;
    left = originAt(rect.ceilLeft());
    right = originAt(rect.ceilRight());
}

void WideFrame::shareViewport(u32 index)
{
    u16 &left = workload.viewportLeftOrigins[index], &right = workload.viewportRightOrigins[index];
    if (left != no_origin) return;
    // The scale is half the width. Translate 80 and scale 80 cover pixels 0 to 160, which gives
    // origins 0 and 512 in a picture 320 wide.
    const f32 middle = workload.viewports[index].translate[0], half = std::abs(workload.viewports[index].scale[0]);
    left = originAt(s32(std::lround(middle - half)));
    right = originAt(s32(std::lround(middle + half)));
}

// Views, and the lines between them.
void WideFrame::shareWidth()
{
    for (Projection& projection : pair.projections) {
        const bool isView = projection.usesIndexedVertices();
        if (isView) shareViewport(projection.transformsIndex);
        for (DrawCall& call : projection.drawCalls) {
            if (isView) anchorEdges(call.scissor.rect, call.scissor.leftOrigin, call.scissor.rightOrigin);
            if (!isGround(call)) continue;
            // Views cover what is too much of it, but don't begin where a console's pixel does.
            call.rect.ulx -= whole_pixel;
            call.rect.lrx += whole_pixel;
            // Taken from the widened edges: in a picture 320 wide, a clear from 160 to 320 now
            // spans 159 to 321 and gets origins 509 and 1024.
            anchorEdges(call.rect, call.rectLeftOrigin, call.rectRightOrigin);
        }
    }
}

// Gives what it draws for each chosen call instead.
template <class Draw> void WideFrame::redraw(Projection& projection, const std::vector<bool>& chosen, const Draw& draw)
{
    if (std::ranges::find(chosen, true) == chosen.end()) return;
    Calls drawn;
    for (std::size_t i = 0; i < chosen.size(); ++i) {
        if (chosen[i]) draw(projection.drawCalls[i], drawn);
        else drawn.push_back(projection.drawCalls[i]);
    }
    const u32 added = u32(drawn.size() - chosen.size());
    pair.drawCallCount += added;
    workload.drawCallCount += added;
    // Swapped in only now, as draw reads the old calls by reference while the new list grows.
    projection.drawCalls.swap(drawn);
}

void WideFrame::fillPanel()
{
    if (!notes.panel) return;
    for (Projection& projection : pair.projections) {
        std::vector<bool> pictures;
        // A picture counts if it lies in the panel and is at most two pixels narrower: in a panel
        // from 40 to 280, one 238 wide does and one 237 wide does not.
        for (const DrawCall& call : projection.drawCalls)
            pictures.push_back(projection.type == Projection::Rectangle && isTextured(call) &&
                               liesIn(call.rect, *notes.panel) &&
                               call.rect.coveredWidth() + 2 >= notes.panel->right - notes.panel->left);
        redraw(projection, pictures, [&](const DrawCall& call, Calls& drawn) { drawOnPanel(call, drawn); });
    }
}

// The picture keeps its shape. Beside it, its edges go on to those of the panel.
void WideFrame::drawOnPanel(const DrawCall& call, Calls& drawn)
{
    DrawCall picture = call;
    anchorEdges(call.scissor.rect, picture.scissor.leftOrigin, picture.scissor.rightOrigin);
    for (const bool atRight : {false, true}) {
        DrawCall& side = drawn.emplace_back(picture);
        (atRight ? side.rect.ulx : side.rect.lrx) = notes.panel->middle() * whole_pixel;
        anchorEdges(side.rect, side.rectLeftOrigin, side.rectRightOrigin);
        // The middle of the outermost column: 0.5 or, for a picture 240 wide, 239.5. Both edges of
        // the side get the same one, so that column is drawn out over the whole side.
        const f32 column = atRight ? f32(call.rect.coveredWidth()) - 0.5f : 0.5f;
        side.firstRdpTriVertex = addCorners(call, column, column);
    }
    // Set after the sides were copied, as anchorEdges would have left alone a copy that has
    // origins.
    picture.rectLeftOrigin = picture.rectRightOrigin = originAt(notes.panel->middle());
    drawn.push_back(picture);
}

// A rectangle's corners, with other columns of its texture at its left and right edge.
u32 WideFrame::addCorners(const DrawCall& call, f32 left, f32 right)
{
    constexpr std::size_t corner_count = 6;
    const auto copy = [&](auto& list) {
        for (std::size_t i = 0; i < corner_count; ++i) {
            const auto corner = list[call.firstRdpTriVertex + i];
            list.push_back(corner);
        }
    };
    // All three lists grow by the same six, because one firstRdpTriVertex counts in each of them.
    copy(workload.rdpTriPositions);
    copy(workload.rdpTriColors);
    copy(workload.rdpTriTexcoords);
    const std::span corners = std::span(workload.rdpTriTexcoords).last(corner_count);
    const f32 columns = f32(call.rect.coveredWidth());
    const auto between = [&](const Float2& first, const Float2& last, f32 column) {
        // Both coordinates are blended, so this also holds where the texture lies turned and t
        // runs along the rectangle's width.
        return Float2{std::lerp(first[0], last[0], column / columns), std::lerp(first[1], last[1], column / columns)};
    };
    const Float2 upperLeft = between(corners[0], corners[1], left), upperRight = between(corners[0], corners[1], right);
    const Float2 lowerLeft = between(corners[2], corners[3], left), lowerRight = between(corners[2], corners[3], right);
    std::ranges::copy(std::array{upperLeft, upperRight, lowerLeft, lowerRight, upperRight, lowerLeft}, corners.begin());
    return u32(workload.rdpTriTexcoords.size() - corner_count);
}

// Menus stand in the middle of the screen, whatever lies behind them.
bool WideFrame::isMenu(const FixedRect& bounds) const
{
    // The sum of two edges is twice their middle, so the bound below allows one pixel between the
    // middles. In a screen from 0 to 320, a box from 101 to 221 has its middle at 161 and still
    // counts.
    const s32 aside = bounds.ulx + bounds.lrx - pair.bounds.ulx - pair.bounds.lrx;
    return std::abs(aside) <= 2 * whole_pixel;
}

void WideFrame::placeMenu(std::span<DrawCall* const> calls) const
{
    anchor(calls, middle_of_picture);
    for (DrawCall* const call : calls) {
        call->rect.ulx -= notes.menuShift * whole_pixel;
        call->rect.lrx -= notes.menuShift * whole_pixel;
    }
}

u16 WideFrame::originOfCluster(const FixedRect& bounds) const
{
    const s32 middle = (bounds.ulx + bounds.lrx) / (2 * whole_pixel);
    // The panel comes before the areas of the HUD. What lies in neither hangs on its own middle: a
    // cluster from 16 to 48 gets origin 103 in a picture 320 wide.
    if (notes.panel && liesIn(bounds, *notes.panel)) return originAt(notes.panel->middle());
    const ScreenArea* const view = findArea(bounds, notes.hud);
    return originAt(view ? view->anchorOf(middle) : middle);
}

void WideFrame::placeHud()
{
    const bool hasMenusOnly = notes.hud.empty();
    // Without HUD areas in the notes only menus can be placed, and only where the sides are
    // shared.
    if (hasMenusOnly && notes.sides != Sides::Shared) return;
    std::vector<DrawCall*> flat;
    for (Projection& projection : pair.projections)
        for (DrawCall& call : projection.drawCalls) {
            if (projection.type != Projection::Rectangle || isGround(call) || reachesBothSides(call.rect)) continue;
            anchorEdges(call.scissor.rect, call.scissor.leftOrigin, call.scissor.rightOrigin);
            // What fillPanel placed has origins already and stays out of the clusters. The
            // pointers hold because no draw call is added until this method ends.
            if (call.rectLeftOrigin == no_origin && call.rectRightOrigin == no_origin) flat.push_back(&call);
        }
    if (flat.size() > most_hud_parts) return;
    if (hasMenusOnly) return placeMenu(flat);
    for (const HudCluster& box : takeBoxes(flat, notes.boxes)) {
        if (isMenu(box.bounds)) placeMenu(box.calls);
        else anchor(box.calls, originOfCluster(box.bounds));
    }
    for (const HudCluster& cluster : findHudClusters(flat, notes.hud)) anchor(cluster.calls, originOfCluster(cluster.bounds));
}

bool WideFrame::reachesBothSides(const FixedRect& rect) const
{
    return rect.ulx <= pair.bounds.ulx + whole_pixel && rect.lrx >= pair.bounds.lrx - whole_pixel;
}

// What the views lie on, and the lines between them. Only these go to the screen's edges.
bool WideFrame::isGround(const DrawCall& call) const
{
    const FixedRect& screen = pair.bounds;
    return call.isClear() && (call.rect.ulx <= screen.ulx || call.rect.uly <= screen.uly || call.rect.lrx >= screen.lrx ||
                              call.rect.lry >= screen.lry);
}

// As wide as the screen, perhaps in pieces beside each other.
std::vector<bool> WideFrame::findPictures(const Projection& projection) const
{
    const Calls& calls = projection.drawCalls;
    std::vector<bool> found(calls.size());
    FixedRect row;
    for (std::size_t i = 0, first = 0; i < calls.size(); ++i) {
        const FixedRect& rect = calls[i].rect;
        const bool goesOn = rect.ulx == row.lrx && rect.uly == row.uly && rect.lry == row.lry;
        if (!isTextured(calls[i]) || !goesOn) {
            first = i;
            row = {};
        }
        row.include(rect);
        // With bounds from 0 to 320 and pieces from 0 to 160 and 160 to 320, the first alone does
        // not reach the right side. The second brings the row to 0 to 320, and both are marked.
        if (isTextured(calls[i]) && reachesBothSides(row))
            std::fill(found.begin() + std::ptrdiff_t(first), found.begin() + std::ptrdiff_t(i) + 1, true);
    }
    return found;
}

bool WideFrame::fillsView(const Projection& projection, const DrawCall& call) const
{
    const RSPViewport& viewport = workload.viewports[projection.transformsIndex];
    // One pixel less, so with translate 160 and scale 160 vertices from 1 to 319 are enough.
    const f32 middle = viewport.translate[0], half = std::abs(viewport.scale[0]) - 1;
    f32 left = middle, right = middle;
    for (const u32 vertex : std::span(workload.faceIndices).subspan(call.firstFaceIndex, 3 * call.triangleCount)) {
        left = std::min(left, workload.screenPositions[vertex][0]);
        right = std::max(right, workload.screenPositions[vertex][0]);
    }
    return isTextured(call) && left <= middle - half && right >= middle + half;
}

// What lies near the picture's edge goes to and fro, so that lettering in its middle is not seen again.
void WideFrame::drawBeside(const DrawCall& call, bool atRight, Calls& drawn)
{
    constexpr s32 strip_count = 3;
    const s32 strip = width / 6, left = call.rect.ceilLeft(), right = call.rect.ceilRight();
    // Only the part of the call in the picture's outer sixth is used. For a piece that lies
    // elsewhere first is not below last, and the loop draws nothing.
    const s32 first = std::max(left, atRight ? width - strip : 0), last = std::min(right, atRight ? width : strip);
    for (s32 i = 0; first < last && i < strip_count; ++i) {
        const bool isMirrored = i % 2 == 0;
        // At the right of a picture 320 wide the strip is 53, so first and last are 267 and 320.
        // The parts cover 320 to 373 mirrored, 373 to 426 as it is and 426 to 479 mirrored. At the
        // left they reach from 0 to -53, -106 and -159.
        const s32 edge = atRight ? width + i * strip : -i * strip, shift = atRight ? (i + 1) * strip : -(i + 1) * strip;
        const s32 axis = atRight ? edge + width : edge;
        DrawCall& part = drawn.emplace_back(call);
        part.rect.ulx = (isMirrored ? axis - last : first + shift) * whole_pixel;
        part.rect.lrx = (isMirrored ? axis - first : last + shift) * whole_pixel;
        part.scissor.rect.ulx -= width * whole_pixel;
        part.scissor.rect.lrx += width * whole_pixel;
        const f32 from = f32(first - left), to = f32(last - left);
        // Mirrored, the columns there run from 319.5 down to 266.5, so that the last column, 319,
        // is met first and not the one past it.
        part.firstRdpTriVertex = isMirrored ? addCorners(call, to - 0.5f, from - 0.5f) : addCorners(call, from, to);
    }
}

// Flat ones keep their shape. If the notes ask for it, backgrounds go on at either side.
void WideFrame::placeBackgrounds()
{
    const bool goesOn = notes.sides == Sides::Mirrored;
    const auto drawFlat = [&](DrawCall call, Calls& drawn) {
        call.rectFlags = RectPlacement::AlwaysSqueezed;
        drawn.push_back(call);
        for (const bool atRight : {false, true})
            if (goesOn) drawBeside(call, atRight, drawn);
    };
    const auto drawInView = [&](const DrawCall& call, Calls& drawn) {
        drawn.push_back(call);
        for (const auto side : {DrawCall::Left, DrawCall::Right})
            if (goesOn) drawn.emplace_back(call).beside = side;
    };
    for (Projection& projection : pair.projections) {
        if (projection.type == Projection::Rectangle) redraw(projection, findPictures(projection), drawFlat);
        if (!projection.usesIndexedVertices()) continue;
        std::vector<bool> backgrounds;
        for (const DrawCall& call : projection.drawCalls) backgrounds.push_back(fillsView(projection, call));
        redraw(projection, backgrounds, drawInView);
    }
}

// Last, over all that the game drew there.
void WideFrame::blackenSides()
{
    constexpr OtherMode fill{0, 0x300000};
    constexpr u32 black = 0x00010001;
    const FixedRect& screen = pair.bounds;
    const s32 far = screen.lrx - screen.ulx;
    const bool isShared = notes.sides == Sides::Shared;
    Calls& calls = pair.projections.back().drawCalls;
    if (calls.empty()) return;
    for (const bool atRight : {false, true}) {
        // The last call is the model for whatever is not set below. For the second bar that is the
        // first one, so each field that differs between the sides must be set again.
        DrawCall side = calls.back();
        side.otherMode = fill;
        side.fillColor = black;
        side.vertexTestMode = VertexTest::None;
        side.rect = {atRight ? screen.lrx : screen.ulx - far, screen.uly, atRight ? screen.lrx + far : screen.ulx, screen.lry};
        // With shared sides both edges of a bar hang on the picture's outer edge; otherwise beside
        // alone tells its side.
        side.rectLeftOrigin = side.rectRightOrigin = !isShared ? no_origin : atRight ? right_of_picture : 0;
        side.beside = atRight ? DrawCall::Right : DrawCall::Left;
        calls.push_back(side);
        ++pair.drawCallCount;
        ++workload.drawCallCount;
    }
}

void arrangeForWideWindow(Workload& workload)
{
    const Sides sides = workload.notes.sides;
    FramebufferPair* shown = nullptr;
    for (FramebufferPair& pair : workload.framebufferPairs) {
        if (pair.clearsDepth || !pair.drawCallCount) continue;
        shown = &pair;
        WideFrame frame(workload, pair);
        if (sides == Sides::Shared) frame.shareWidth();
        frame.fillPanel();
        frame.placeHud();
        // Comes after placeHud, which would take the strips beside a background for parts of the
        // HUD, as they have no origins and don't reach both sides.
        if (sides == Sides::Mirrored || sides == Sides::Black) frame.placeBackgrounds();
    }
    if (shown && (sides == Sides::Shared || sides == Sides::Black)) WideFrame(workload, *shown).blackenSides();
}

}
