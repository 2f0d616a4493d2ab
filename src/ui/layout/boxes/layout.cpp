/*
 * Sizes and places a tree of boxes from the root down. A node has its size when place is called;
 * arrange then sets out the children in flow as a table, a flex box or a stack, and place moves
 * the positioned ones and goes on into each displayed child. Starts count from the parent's
 * corner, so frames and reaches are converted on the way. A baseline may need children arranged
 * earlier, and place arranges them again. The results stand in Node::box, which forget_boxes has
 * to empty first.
 */
#include "ui/layout/boxes/layout.h"

#include "ui/layout/boxes/flex.h"
#include "ui/layout/boxes/lines.h"
#include "ui/layout/boxes/table.h"
#include "ui/layout/painting/painting.h"
#include "ui/layout/stage.h"

namespace zarnui {

static float stack(Node& node, const Room& room)
{
    const Point corner = node.box.frame().before;
    const float width = *room[Across];
    float y = 0;
    for (std::span<Node* const> rest = node.children(); !rest.empty();) {
        if (const std::size_t in_lines = count_in_lines(rest); in_lines > 0) {
            y += Lines(node, rest.first(in_lines), room, width).place(corner + Point{0, y});
            rest = rest.subspan(in_lines);
            continue;
        }
        Node* const child = rest.front();
        rest = rest.subspan(1);
        Box& box = child->box;
        if (child->style.position() == Position::Absolute) box.border_box.start = corner + Point{0, y};  // unless it says where
        if (!is_shown_in_flow(*child)) continue;
        const Sizing sizing(*child, room);
        const float available = width - sizing.margins(Across);
        // A given width, a picture or a table takes the width that fits it; other boxes fill what
        // is available. With a width of 300 and margins of 20, 280 are available, and if the box
        // takes 100, its auto margins share 180.
        const bool fits = sizing.given[Across] || sizing.is_picture() || is_table(*child);
        const float own = fits ? sizing.fitting_width(width) : sizing.limited(Across, available);
        const Point offset{sizing.share_auto_margins(Across, available - own), y};
        box.border_box = {corner + box.margin.before + offset, {own, sizing.height_for(own)}};
        box.height_is_definite = sizing.given[Downwards].has_value();
        y += box.border_box.size.y + sizing.margins(Downwards);
    }
    return std::max(y, 0.f);
}

// A height that still depends on the children is hidden from them, so that lengths relative to it
// have nothing to resolve against.
static Room room_within(const Room& inner, bool height_is_definite)
{
    return {inner[Across], height_is_definite ? inner[Downwards] : std::nullopt};
}

float arrange(Node& node, const Room& inner, bool height_is_definite)
{
    const Room room = room_within(inner, height_is_definite);
    // Lines has placed the children of an inline box along with the box, and stacking them here
    // would undo that.
    if (node.box.has_placed_children) return 0;
    if (is_table(node)) return Table(node, room).arrange(*inner[Across], inner[Downwards]);
    return is_flex(node) ? arrange_flex(node, inner, room) : stack(node, room);
}

static std::optional<float> find_baseline(Node& node, bool last)
{
    const Rect content = node.box.content_area();
    if (node.content) {
        node.content->fit(content.size.x);
        const std::optional<float> own = node.content->baseline(content.size.y, last);
        return own ? std::optional(content.start.y + *own) : std::nullopt;
    }
    arrange(node, {content.size.x, content.size.y}, node.box.height_is_definite);
    std::vector<Node*> children = node.children();
    if (last) std::ranges::reverse(children);
    for (Node* const child : children) {
        const std::optional<float> own = is_shown_in_flow(*child) ? baseline(*child, last) : std::nullopt;
        if (own) return child->box.border_box.start.y + *own;
    }
    return {};
}

std::optional<float> baseline(Node& node, bool last)
{
    std::optional<Box::Baseline>& known = node.box.baseline;
    const Point size = node.box.border_box.size;
    // Holds one answer per node: another size, or a question for the other end, replaces it.
    if (!known || known->size != size || known->is_last != last) known = {size, last, find_baseline(node, last)};
    return known->from_top;
}

void move_into_parents(std::span<Node* const> nodes)
{
    // Backwards, so that a node is moved while its parent still counts from the shared corner.
    // With starts of 40, 50 and 70, each inside the one before, the last becomes 20 and the middle
    // one 10; outermost first, the last would become 60.
    for (std::size_t i = nodes.size(); i-- > 0;) {
        const Box& parent = nodes[i]->parent()->box;
        if (parent.has_placed_children)
            nodes[i]->box.border_box.start = nodes[i]->box.border_box.start - parent.border_box.start;
    }
}

// How far a positioned node wants to be from the near and the far side.
static std::pair<std::optional<float>, std::optional<float>> insets(const Node& node, Axis axis, const Room& room)
{
    return {resolve(node.style.length(Property::Left + axis), room[axis]),
            resolve(node.style.length(Property::Right + axis), room[axis])};
}

static void shift_relative(Node& node, const Room& room)
{
    for (const Axis axis : {Across, Downwards}) {
        const auto [near, far] = insets(node, axis, room);
        // The near side wins: 10 from the left and 5 from the right shift by 10, the right alone
        // by -5.
        node.box.border_box.start[axis] += near.value_or(-far.value_or(0));
    }
}

// The frame is the padding box of the nearest positioned node above it, from its parent's corner.
static void position_absolute(Node& node, const Rect& frame)
{
    const Room room{frame.size.x, frame.size.y};
    const Sizing sizing(node, room);
    const Node& parent = *node.parent();
    Rect& area = node.box.border_box;
    for (const Axis axis : {Across, Downwards}) {
        const auto [near, far] = insets(node, axis, room);
        const float available = frame.size[axis] - near.value_or(0) - far.value_or(0);
        const bool stretches = near && far && !sizing.given[axis] && !sizing.is_picture();
        // In a frame 200 wide with insets of 10 and 20, 170 are available, and margins of 10 in
        // all leave 160.
        if (stretches) area.size[axis] = sizing.limited(axis, available - sizing.margins(axis));
        else area.size[axis] = axis == Across ? sizing.fitting_width(available) : sizing.height_for(area.size.x);
        if (axis == Downwards) node.box.height_is_definite = stretches || sizing.given[axis];

        // With only a right inset of 20 in a frame of 200 and an outer width of 50, free is 130,
        // so the margin box ends at 180. With neither inset, the start from stack or Lines stays,
        // except in a flex box.
        const float outer = area.size[axis] + sizing.margins(axis), free = available - outer;
        if (near) area.start[axis] = frame.start[axis] + *near + (far ? sizing.share_auto_margins(axis, free) : 0);
        else if (far) area.start[axis] = frame.start[axis] + free;
        else if (is_flex(parent)) area.start[axis] = place_alone(parent, axis, outer);
        area.start[axis] += node.box.margin.before[axis];
    }
}

static Point farthest(Point a, Point b) { return {std::max(a.x, b.x), std::max(a.y, b.y)}; }

static Point place(Node& node, const Rect& frame, const Stage& stage);

// Gives how far they reach from the node's corner.
static Point place_children(Node& node, Rect frame, const Stage& stage)
{
    const Box& box = node.box;
    const Point size = box.content_area().size;
    const Room inner{size.x, size.y};
    if (node.style.position() != Position::Static) frame = box.client_area();
    arrange(node, inner, box.height_is_definite);

    Point reach = node.content ? box.content_area().start + Point{node.content->narrowest(), 0} : Point{};
    for (Node* const child : node.children()) {
        if (!child->style.is_displayed()) continue;
        const Rect& area = child->box.border_box;
        // Only a clipping node counts the child's margin and its own padding as something to
        // scroll to, and it does so before a relative shift.
        if (node.style.clips() && is_shown_in_flow(*child))
            reach = farthest(reach, area.end() + child->box.margin.after + box.padding.after);
        if (child->style.position() == Position::Absolute) position_absolute(*child, frame);
        if (child->style.position() == Position::Relative) shift_relative(*child, room_within(inner, box.height_is_definite));
        reach = farthest(reach, area.start + place(*child, frame.moved(area.start * -1), stage));
    }
    return reach;
}

// True when a bar has come, which leaves less room.
static bool add_bars(Node& node, const Stage& stage)
{
    // One bar at a time, since it takes room from the other axis and may cause overflow there.
    // Overflow downwards puts its bar into bars[Across]. A bar is added only where there was none,
    // so place goes round at most three times.
    for (const Axis axis : {Downwards, Across}) {
        const Overflow overflow = node.style.overflow(axis);
        const bool wants = overflow == Overflow::Scroll || (overflow == Overflow::Auto && node.box.scroll_range()[axis] > 0);
        float& bar = node.box.bars[other(axis)];
        if (wants && bar == 0 && (bar = bar_thickness(node, axis, stage)) > 0) return true;
    }
    return false;
}

// Lays out all within a node that has its own box. Gives how far it reaches from its corner.
static Point place(Node& node, const Rect& frame, const Stage& stage)
{
    Box& box = node.box;
    Point reach;
    do {
        reach = place_children(node, frame, stage);
        box.extent = reach - box.border.before;
    } while (add_bars(node, stage));
    // The content may have shrunk since the last layout, so the old scroll is cut to the new
    // range.
    const Point range = node.style.clips() ? box.scroll_range() : Point{};
    node.scroll = {std::min(node.scroll.x, range.x), std::min(node.scroll.y, range.y)};
    // What a clipping node holds beyond its edges must not widen the scroll range of those above.
    return node.style.clips() ? box.border_box.size : farthest(reach, box.border_box.size);
}

static void forget_boxes(Node& node)
{
    node.box = {};
    if (node.content) node.content->forget_shared_lines();
    for (Node* const child : node.children()) forget_boxes(*child);
}

void lay_out_boxes(Node& root, const Stage& stage)
{
    forget_boxes(root);
    const Sizing sizing(root, {stage.size.x, stage.size.y});
    for (const Axis axis : {Across, Downwards})
        root.box.border_box.size[axis] = sizing.limited(axis, sizing.given[axis].value_or(stage.size[axis]));
    root.box.height_is_definite = true;
    // The root's client area is the frame for absolute nodes without a positioned node above them.
    place(root, root.box.client_area(), stage);
}

}
