/*
 * Turns boxes, pictures and letters into vertices and indices in a draw list. Each call uses the
 * matrix, clip and opacity set at that time: positions go through the matrix, alpha through faded,
 * and the clip becomes a run's scissor. A box first becomes an Outline, whose spots go round it
 * clockwise; fill and stroke place them at several depths and join the rows into bands. Pictures,
 * letters and plain upright backgrounds take the shorter way through quad. Whoever adds vertices
 * calls use first, as it settles the run and gives the index they start from.
 */
#include "ui/layout/painting/canvas.h"

#include <numbers>

namespace zarnui {

constexpr int corners = 4, most_steps = 16;  // around one corner

// The points of a rounded box, clockwise from the left end of its top left corner. A sharp corner has two, one for each side.
struct Canvas::Outline {
    struct Spot {
        int corner;
        Point direction;  // outwards from the centre of the curve
        int side;         // whose border it belongs to
    };

    Rect area;
    std::array<float, corners> radii;
    float fade = 0;  // how far the edge fades to each side
    std::array<Spot, corners*(most_steps + 2)> spots;
    uint32_t count = 0;

    Outline(const Rect& area, const ComputedStyle& style, const Matrix& matrix);
    void add_corner(int corner);

    // On a smaller box within this one, and then a distance further out.
    Point place(const Spot& spot, const Edges& inset, float outwards) const
    {
        const bool right = spot.corner == 1 || spot.corner == 2, below = spot.corner >= 2;
        // With a radius of 10, an inset of 4 leaves a curve of 6 around the same centre, 10 from
        // the edge. An inset of 12 leaves no curve, and the inner corner turns sharp at 12.
        const Point depth{(right ? inset.after.x : inset.before.x) - outwards,
                          (below ? inset.after.y : inset.before.y) - outwards};
        const float radius = radii[std::size_t(spot.corner)];
        const Point curve = radius > 0 ? Point{std::max(radius - depth.x, 0.f), std::max(radius - depth.y, 0.f)} : Point{};
        const Point centre = depth + curve;
        return {(right ? area.end().x - centre.x : area.start.x + centre.x) + curve.x * spot.direction.x,
                (below ? area.end().y - centre.y : area.start.y + centre.y) + curve.y * spot.direction.y};
    }
};

Canvas::Outline::Outline(const Rect& area, const ComputedStyle& style, const Matrix& matrix) : area(area)
{
    // Counting up from TopLeftRadius needs the radii declared clockwise, as place takes corners 1
    // and 2 for the right and 2 and 3 for the bottom.
    for (int corner = 0; corner < corners; ++corner)
        radii[std::size_t(corner)] =
            std::max(style.length(Property::TopLeftRadius + corner).of(std::min(area.size.x, area.size.y)), 0.f);
    const float across = std::max(radii[0] + radii[1], radii[2] + radii[3]),
                down = std::max(radii[0] + radii[3], radii[1] + radii[2]);
    // All radii shrink alike until neighbours fit: two of 80 on a width of 100 are scaled by
    // 100/160 to 50. If across is above zero, so is down.
    const float fitting = across > 0 ? std::min({1.f, area.size.x / across, area.size.y / down}) : 1;
    for (float& radius : radii) radius *= fitting;
    // Half a pixel in the box's own units: at double scale 0.25, which the matrix turns back into
    // 0.5. Sharp boxes that are merely moved sit on whole pixels and need no fade.
    if (across > 0 || !matrix.only_moves()) fade = 0.5f / std::max(std::hypot(matrix.x.x, matrix.x.y), 0.1f);
    for (int corner = 0; corner < corners; ++corner) add_corner(corner);
}

// A quarter of a circle in each number of steps, from the left to the top.
static const auto quarters = [] {
    // The row for no steps stays at zero, which sharp corners get as their direction.
    std::array<std::array<Point, most_steps + 1>, most_steps + 1> all;
    for (std::size_t steps = 1; steps <= most_steps; ++steps)
        for (std::size_t step = 0; step <= steps; ++step) {
            const float angle = std::numbers::pi_v<float> / 2 * float(step) / float(steps);
            all[steps][step] = {-std::cos(angle), -std::sin(angle)};
        }
    return all;
}();

void Canvas::Outline::add_corner(int corner)
{
    // Steps of this number stray from the curve by less than a fifth of a pixel. The sides meet at the middle one.
    const float radius = radii[std::size_t(corner)];
    // Working with half the steps makes sure that there is a middle one: a radius of 10 gives 3,
    // thus 6 steps.
    const int half = std::min(int(std::ceil(std::sqrt(radius) * 0.65f)), most_steps / 2);
    const auto add = [&](int step, int side) {
        Point direction = quarters[std::size_t(2 * half)][std::size_t(step)];
        for (int turn = 0; turn < corner; ++turn) direction = {-direction.y, direction.x};
        spots[count++] = {corner, direction, side % corners};
    };
    for (int step = 0; step <= half; ++step) add(step, corner);
    for (int step = half; step <= 2 * half; ++step) add(step, corner + 1);
}

Rect Canvas::snapped(const Rect& area) const
{
    // Snapping happens in window coordinates, and moving back leaves the origin for the matrix to
    // add.
    return matrix.only_moves() ? area.moved(matrix.origin).snapped().moved(matrix.origin * -1) : area;
}

Color Canvas::faded(Color color, float share) const
{
    color.a = uint8_t(color.a * opacity * share + 0.5f);
    return color;
}

uint32_t Canvas::use(const SharedTexture& texture)
{
    DrawList::Run* const run = list.runs.empty() ? nullptr : &list.runs.back();
    // Vertices without a texture look the same under any, so a run splits only for another clip or
    // a second texture: a box, a letter and a box can share one.
    if (!run || run->scissor != clip || (texture && run->texture && texture != run->texture))
        list.runs.push_back({texture, clip, uint32_t(list.indices.size())});
    else if (texture && !run->texture) run->texture = texture;
    return uint32_t(list.vertices.size());
}

// Fills the band between two rows of vertices.
void Canvas::join(uint32_t first, uint32_t second, uint32_t width)
{
    for (uint32_t i = 0; i + 1 < width; ++i)
        for (const uint32_t index : {first + i, first + i + 1, second + i, second + i, first + i + 1, second + i + 1})
            list.indices.push_back(index);
}

void Canvas::box(const Rect& area, const Edges& border, const ComputedStyle& style)
{
    const Color background = style.color(Property::BackgroundColor);
    bool has_border = false;
    for (int side = 0; side < corners; ++side)
        has_border |= border.side(side) > 0 && style.color(Property::BorderLeftColor + side).a;
    if (!background.a && !has_border) return;
    const Rect outer = snapped(area);
    if (outer.is_empty()) return;
    const Outline outline(outer, style, matrix);
    // The background reaches under the border, which therefore has to come later.
    if (background.a) fill(outline, background);
    if (has_border) stroke(outline, border, style);
}

void Canvas::fill(const Outline& outline, Color color)
{
    // The negative texel with no size gives all four corners the colour alone.
    if (outline.fade == 0) return quad(nullptr, outline.area, {Vertex{}.texel, {}}, color);
    const uint32_t first = use(nullptr);
    const Color solid = faded(color), clear = faded(color, 0);
    for (uint32_t i = 0; i < outline.count; ++i) {
        if (i > 0 && outline.spots[i].side != outline.spots[i - 1].side) continue;  // the same point again
        list.vertices.push_back({matrix * outline.place(outline.spots[i], {}, -outline.fade), solid});
        list.vertices.push_back({matrix * outline.place(outline.spots[i], {}, outline.fade), clear});
    }
    const uint32_t count = outline.count - corners;
    for (uint32_t i = 0; i < count; ++i) join(first + 2 * i, first + 2 * ((i + 1) % count), 2);
    // The solid vertices are the even ones, and triangles fan out from the first, which works
    // because the outline is convex. Four points give 0, 2, 4 and 0, 4, 6.
    for (uint32_t i = 2; i < count; ++i)
        for (const uint32_t index : {first, first + 2 * i - 2, first + 2 * i}) list.indices.push_back(index);
}

void Canvas::stroke(const Outline& outline, const Edges& border, const ComputedStyle& style)
{
    const uint32_t first = use(nullptr), width = outline.fade > 0 ? 4 : 2;
    for (uint32_t i = 0; i < outline.count; ++i) {
        // Towards a side without a border, that of its neighbour thins out.
        const Outline::Spot& spot = outline.spots[i];
        const int neighbour = spot.side == spot.corner ? (spot.side + 1) % corners : spot.corner;
        const bool has_own = border.side(spot.side) > 0;
        // Its square runs from 0 at the bare side's end of the curve to a half at the middle, so a
        // neighbour's border of 1 thins from half strength to nothing. A sharp corner has no
        // direction and gives 0.
        const float along = spot.direction[neighbour % 2 ? Downwards : Across];
        const float share = has_own ? 1 : std::min(border.side(neighbour) * along * along, 1.f);
        const Color color = style.color(Property::BorderLeftColor + (has_own ? spot.side : neighbour));
        const Color solid = faded(color, share), clear = faded(color, 0);

        if (outline.fade > 0) list.vertices.push_back({matrix * outline.place(spot, {}, outline.fade), clear});
        list.vertices.push_back({matrix * outline.place(spot, {}, -outline.fade), solid});
        list.vertices.push_back({matrix * outline.place(spot, border, outline.fade), solid});
        if (outline.fade > 0) list.vertices.push_back({matrix * outline.place(spot, border, -outline.fade), clear});

        const uint32_t next = (i + 1) % outline.count;
        // Where the side changes, the two spots coincide, so leaving them unjoined makes no gap
        // and keeps the colours apart.
        if (outline.spots[next].side == spot.side) join(first + i * width, first + next * width, width);
    }
}

void Canvas::quad(const SharedTexture& texture, const Rect& area, const Rect& texels, Color color)
{
    const uint32_t first = use(texture);
    color = faded(color);
    for (const Point corner : {Point{0, 0}, Point{1, 0}, Point{0, 1}, Point{1, 1}}) {
        const auto on = [&](const Rect& rect) { return rect.start + Point{rect.size.x * corner.x, rect.size.y * corner.y}; };
        list.vertices.push_back({matrix * on(area), color, on(texels)});
    }
    join(first, first + 2, 2);
}

void Canvas::picture(const SharedTexture& texture, const Rect& area, Color tint)
{
    if (texture) quad(texture, snapped(area), {{0, 0}, {1, 1}}, tint);
}

void Canvas::letter(const Font& font, const Glyph& glyph, float size, Point pen, Color color)
{
    pen = pen + glyph.offset * size;
    int pen_step = 0;
    if (matrix.only_moves()) {
        const Point exact = pen + matrix.origin;
        const float x = nearest(exact.x * Fonts::pen_steps) / Fonts::pen_steps;
        if (x > clip.end().x + size || x < clip.start.x - 2 * size) return;
        // The whole part of x places the quad and the fraction picks the picture: with 4 steps,
        // 10.3 becomes 10.25, thus 10 and step 1. The origin is taken off below because quad adds
        // it again.
        pen_step = int((x - std::floor(x)) * Fonts::pen_steps);
        pen = Point{std::floor(x), nearest(exact.y)} - matrix.origin;
    }
    const GlyphPicture& picture = fonts.picture(font, glyph, size, pen_step);
    if (picture.page) quad(picture.page, picture.area.moved(pen), picture.texels, color);
}

}
