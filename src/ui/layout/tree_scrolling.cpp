// How the boxes of a tree are scrolled: by the wheel, by their bars, and to show something.

#include "ui/layout/stage.h"
#include "ui/layout/tree.h"

namespace zarnui {

Point Tree::scroll_goal(const Node& node) const
{
    const auto glide = std::ranges::find(glides, &node, &Glide::node);
    return glide == glides.end() ? node.scroll : glide->goal;
}

static Point within_range(const Node& node, Point offset)
{
    const Point range = node.box.scroll_range();
    return {std::clamp(offset.x, 0.f, range.x), std::clamp(offset.y, 0.f, range.y)};
}

void Tree::scroll_to(Node& node, Point offset, bool smooth)
{
    std::erase_if(glides, [&](const Glide& glide) { return glide.node == &node; });
    offset = within_range(node, offset);
    if (offset == node.scroll) return;
    if (smooth) glides.push_back({&node, offset});
    else node.scroll = offset;
    needs_ordering = true;
}

bool Tree::scroll_by(Node& node, Point step)
{
    const Point before = scroll_goal(node);
    scroll_to(node, before + step, true);
    return scroll_goal(node) != before;
}

void Tree::glide(double seconds)
{
    constexpr double halving_time = 0.03;
    constexpr float near_enough = 0.5f;
    const auto remaining = float(std::exp2(-seconds / halving_time));
    for (auto& [node, goal] : glides) {
        goal = within_range(*node, goal);
        const Point rest = (node->scroll - goal) * remaining;
        node->scroll = std::hypot(rest.x, rest.y) < near_enough ? goal : goal + rest;
        needs_ordering = true;
    }
    std::erase_if(glides, [](const Glide& glide) { return glide.node->scroll == glide.goal; });
}

void Tree::scroll_into_view(Node& node, bool smooth)
{
    std::erase_if(reveals, [&](const Reveal& wish) { return wish.node == &node; });
    reveals.push_back({&node, smooth});
}

// Each box around it scrolls as little as it can. Of what is too large, the beginning is shown.
void Tree::reveal(const Reveal& wish)
{
    if (!wish.node->is_shown()) return;
    Rect area = wish.node->box.border_box;
    for (Node* node = wish.node->parent(); node; node = node->parent()) {
        if (node->style.clips()) {
            const Rect view = node->box.client_area();
            const Point before = scroll_goal(*node);
            Point goal = before;
            for (const Axis axis : {Across, Downwards})
                goal[axis] =
                    std::min(std::max(goal[axis], area.end()[axis] - view.end()[axis]), area.start[axis] - view.start[axis]);
            if (goal != before) scroll_to(*node, goal, wish.smooth);  // or it would cut a glide short
        }
        area = area.moved(node->box.border_box.start - scroll_goal(*node));
    }
}

static bool can_scroll(const Node& node, Axis axis)
{
    return node.style.overflow(axis) >= Overflow::Auto && node.box.scroll_range()[axis] > 0;
}

void Tree::handle(Stage& stage, const WheelTurned& event)
{
    constexpr float notch = 100;  // dp
    const Point distance = event.notches * (notch * stage.dp());
    for (Node* node = order.hit(event.position).node; node; node = node->parent()) {
        const bool across = can_scroll(*node, Across), down = can_scroll(*node, Downwards);
        if (!across && !down) continue;
        // Most mice have one wheel, which then serves whichever way there is.
        const Point step = down ? Point{across ? distance.x : 0, distance.y} : Point{distance.x + distance.y, 0};
        scroll_by(*node, step);
        return;
    }
}

// A press beside the handle brings its middle there.
void Tree::grip_bar()
{
    const auto [node, axis] = hovered_bar;
    const Rect handle = hovered_bar.handle();
    const Point local = order.to_local(*node, *pointer);
    grip = {node, axis, handle.contains(local) ? local[axis] - handle.start[axis] : handle.size[axis] / 2};
    needs_painting = true;
    drag_bar();
}

void Tree::drag_bar()
{
    const auto [node, axis, offset] = grip;
    const Rect track = Bar{node, axis}.track();
    const float way = track.size[axis] - Bar{node, axis}.handle().size[axis];
    if (way <= 0) return;
    Point goal = node->scroll;
    goal[axis] = (order.to_local(*node, *pointer)[axis] - offset - track.start[axis]) / way * node->box.scroll_range()[axis];
    scroll_to(*node, goal, false);
}

}
