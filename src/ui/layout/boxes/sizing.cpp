/*
 * Works out how wide and high a box wants to be. Constructing a Sizing resolves the style against
 * the room and writes margins, padding and border into the node's box, which the measuring methods
 * then rely on. Widths come from the content or, through width_of_children, from a Sizing of each
 * child in turn; a height needs a width first. Results are kept in the box without its frame,
 * which is added on return.
 */
#include "ui/layout/boxes/sizing.h"

#include "ui/layout/boxes/layout.h"
#include "ui/layout/boxes/lines.h"
#include "ui/layout/boxes/table.h"

namespace zarnui {

constexpr float unlimited = std::numeric_limits<float>::infinity();

std::optional<float> resolve(Length length, std::optional<float> whole)
{
    // Empty means that nothing usable was said: 50% of 200 is 100, but 50% of an unknown size is
    // empty, like auto.
    if (length.is_auto() || (length.unit == Unit::Percent && !whole)) return {};
    return tamed(length.of(whole.value_or(0)));
}

bool is_shown_in_flow(const Node& node) { return node.style.is_displayed() && node.style.position() != Position::Absolute; }

bool is_flex(const Node& node)
{
    const auto display = node.style.keyword<Display>(Property::Display);
    return display == Display::Flex || display == Display::InlineFlex;
}

bool is_table(const Node& node)
{
    const auto display = node.style.keyword<Display>(Property::Display);
    return display == Display::Table || display == Display::InlineTable;
}

Axis main_axis(const Node& flex)
{
    const auto direction = flex.style.keyword<FlexDirection>(Property::FlexDirection);
    return direction == FlexDirection::Row || direction == FlexDirection::RowReverse ? Across : Downwards;
}

float gap(const Node& node, Axis axis, const Room& room)
{
    return std::max(resolve(node.style.length(Property::ColumnGap + axis), room[axis]).value_or(0), 0.f);
}

template <class Measure> static Edges edges_of(const ComputedStyle& style, Property left, Measure measure)
{
    const auto side = [&](int index) { return measure(style.length(left + index)); };
    return {{side(0), side(1)}, {side(2), side(3)}};
}

Sizing::Sizing(Node& sized, const Room& room) : node(&sized)
{
    const ComputedStyle& style = node->style;
    // Percent margins and paddings refer to the width on all four sides, top and bottom too, and
    // count as 0 while it is unknown.
    const float width = room[Across].value_or(0);
    Box& box = node->box;
    box.margin = edges_of(style, Property::MarginLeft, [&](Length length) { return length.of(width); });
    box.padding = edges_of(style, Property::PaddingLeft, [&](Length length) { return std::max(length.of(width), 0.f); });
    // Borders are whole pixels, so that they are sharp and equally wide all around.
    box.border = edges_of(style, Property::BorderLeftWidth,
                          [](Length length) { return length.of(0) > 0 ? std::max(std::floor(length.value), 1.f) : 0; });
    box.bars = {};
    for (const Axis axis : {Across, Downwards}) {
        given[axis] = resolve(style.length(Property::Width + axis), room[axis]);
        // A box never gets smaller than its frame, so the edges must be written before this. In
        // limited the least size wins over the most: 200 and 100 give 200.
        least[axis] =
            std::max(resolve(style.length(Property::MinWidth + axis), room[axis]).value_or(0), box.frame().sum()[axis]);
        most[axis] = resolve(style.length(Property::MaxWidth + axis), room[axis]).value_or(unlimited);
    }
}

// Side by side in a row, else one below the other.
static float width_of_children(Node& node, float available)
{
    if (is_table(node)) return available > 0 ? Table(node, {}).widest() : Table(node, {}).narrowest();
    const bool adds = is_flex(node) && main_axis(node) == Across;
    float width = 0, between = 0;
    for (std::span<Node* const> rest = node.children(); !rest.empty();) {
        const std::size_t in_lines = is_flex(node) ? 0 : count_in_lines(rest);
        // At least one child is taken, or the loop would not move on when none belongs in lines.
        const std::span<Node* const> together = rest.first(std::max<std::size_t>(in_lines, 1));
        rest = rest.subspan(together.size());
        if (in_lines > 0) width = std::max(width, Lines(node, together, {}, available).longest());
        if (in_lines > 0 || !is_shown_in_flow(*together.front())) continue;
        // The empty room makes percent count as unsaid. This also rewrites the child's edges with
        // percent as 0, so they hold only until a Sizing with the real room.
        const Sizing sizing(*together.front(), {});
        const float outer = sizing.fitting_width(available) + sizing.margins(Across);
        // The first child adds no gap, later ones do: 30, 40 and 50 with a gap of 10 make 140.
        width = adds ? width + std::exchange(between, gap(node, Across, {})) + outer : std::max(width, outer);
    }
    return width;
}

float Sizing::widest() const
{
    Box& box = node->box;
    const Point frame = box.frame().sum();
    // The width follows from the limited height: at aspect 2, a given height of 100 and a frame of
    // 10 each way, it is 90 * 2 + 10 = 190.
    if (is_picture()) {
        const float aspect = *node->content->aspect();
        return (limited(Downwards, given[Downwards].value_or(node->content->widest() / aspect + frame.y)) - frame.y) * aspect +
               frame.x;
    }
    if (!box.widest) box.widest = node->content ? node->content->widest() : width_of_children(*node, unlimited);
    return *box.widest + frame.x;
}

float Sizing::narrowest() const
{
    if (is_picture()) return widest();
    Box& box = node->box;
    if (!box.narrowest) box.narrowest = node->content ? node->content->narrowest() : width_of_children(*node, 0);
    return *box.narrowest + box.frame().sum().x;
}

float Sizing::needed_height(float width) const
{
    Box& box = node->box;
    const Point frame = box.frame().sum();
    const float inner = std::max(width - frame.x, 0.f);
    // Only the last inner width is remembered; asking for another measures again.
    if (!box.measured || box.measured->width != inner)
        box.measured = {inner, node->content ? node->content->fit(inner) : arrange(*node, {inner, std::nullopt}, false)};
    return box.measured->height + frame.y;
}

float Sizing::fitting_width(float available) const
{
    if (given[Across]) return limited(Across, *given[Across]);
    available -= margins(Across);
    const float wanted = widest();
    // With 300 wanted and 80 as the narrowest, 200 available gives 200, but 50 gives 80 and the
    // box sticks out.
    return limited(Across, wanted <= available ? wanted : std::max(narrowest(), available));
}

float Sizing::share_auto_margins(Axis axis, float free) const
{
    // Of 100 free, two auto margins put 50 before the box, one before it takes 100, and one only
    // after it gives 0 here.
    if (free <= 0 || !has_auto_margin(axis, false)) return 0;
    return has_auto_margin(axis, true) ? free / 2 : free;
}

}
