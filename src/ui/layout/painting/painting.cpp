#include "ui/layout/painting/painting.h"

#include "ui/layout/painting/canvas.h"
#include "ui/layout/stage.h"
#include "ui/layout/text/markup.h"

#include <numbers>

namespace zarnui {

Rect Bar::track() const
{
    const Axis across = other(axis);
    Rect track = node->box.client_area();
    track.start[across] += std::exchange(track.size[across], node->box.bars[across]);
    return track;
}

Rect Bar::handle() const
{
    Rect handle = track();
    const float length = handle.size[axis], range = node->box.scroll_range()[axis];
    if (range <= 0) return handle;
    const float shortest = std::min(2 * handle.size[other(axis)], length);
    handle.size[axis] = std::max(length * length / (length + range), shortest);
    handle.start[axis] += (length - handle.size[axis]) * node->scroll[axis] / range;
    return handle;
}

static Subject subject_of_bar(const Node& node, Axis axis)
{
    return {axis == Across ? "scrollbarhorizontal" : "scrollbarvertical", {}, false, false, &node.subject};
}

float bar_thickness(const Node& node, Axis axis, const Stage& stage)
{
    return std::max(nearest(stage.style_of(subject_of_bar(node, axis), node.style).number(Property::Width + other(axis))), 0.f);
}

static Matrix matrix_of(const TransformStep& step, Point size, float dp)
{
    const Point amount{tamed(step.amount.x), tamed(step.amount.y)};
    if (step.kind == TransformStep::Scale) return {{amount.x, 0}, {0, amount.y}, {}};
    if (step.kind == TransformStep::Rotate) {
        const float angle = amount.x * std::numbers::pi_v<float> / 180;
        return {{std::cos(angle), std::sin(angle)}, {-std::sin(angle), std::cos(angle)}, {}};
    }
    const Point distance{Length{amount.x, step.unit}.of(size.x), Length{amount.y, step.unit}.of(size.y)};
    return Matrix::moving(distance * (step.unit == Unit::Dp ? dp : 1));
}

static const Transform* transform_of(const Node& node) { return std::get_if<Transform>(node.find(Property::Transform)); }

void PaintOrder::build(Node& root, const Stage& stage)
{
    entries.clear();
    add_layer({&root, {}, {{}, stage.size}, 1}, stage.dp());
}

// What is positioned or transformed covers all that flows around it.
void PaintOrder::add_layer(const Entry& entry, float dp)
{
    std::vector<Entry> positioned;
    add(entry, dp, positioned);
    for (const Entry& layer : positioned) add_layer(layer, dp);
}

// The entry comes with what holds for its parent's content.
void PaintOrder::add(Entry entry, float dp, std::vector<Entry>& positioned)
{
    const Node& node = *entry.node;
    if (!node.style.is_displayed() || node.style.keyword<Visibility>(Property::Visibility) == Visibility::Hidden) return;
    const Rect& area = node.box.border_box;
    entry.matrix.origin = entry.matrix * area.start;
    if (const Transform* const transform = transform_of(node)) {
        entry.matrix.origin = entry.matrix * (area.size * 0.5f);
        for (const TransformStep& step : *transform) entry.matrix = entry.matrix * matrix_of(step, area.size, dp);
        entry.matrix.origin = entry.matrix * (area.size * -0.5f);
    }
    entry.opacity *= std::clamp(node.style.number(Property::Opacity), 0.f, 1.f);
    entries.push_back(entry);

    Entry inner = entry;
    inner.matrix.origin = entry.matrix * (node.scroll * -1);
    if (node.style.clips()) inner.clip = entry.clip.within(entry.matrix.bounds(node.box.client_area()).snapped());
    for (Node* const child : node.children()) {
        inner.node = child;
        if (child->style.position() != Position::Static || transform_of(*child)) positioned.push_back(inner);
        else add(inner, dp, positioned);
    }
    entry.is_bars = true;
    if (node.box.bars != Point{}) entries.push_back(entry);
}

// From the node's own corner.
template <class Visitor> static void for_each_part(const Node& node, Visitor visit)
{
    const Box& box = node.box;
    if (box.fragments.empty()) visit(Rect{{}, box.border_box.size});
    for (const Rect& fragment : box.fragments) visit(fragment);
}

static bool covers(const Node& node, Point point)
{
    bool found = false;
    for_each_part(node, [&](const Rect& part) { found |= part.contains(point); });
    return found;
}

PaintOrder::Hit PaintOrder::hit(Point position) const
{
    for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry) {
        Node* const node = entry->node;
        const bool is_text = node->tag.empty();
        if (is_text || node->style.keyword<PointerEvents>(Property::PointerEvents) == PointerEvents::None) continue;
        if (!entry->clip.contains(position)) continue;
        const Point local = entry->matrix.inverse() * position;
        if (!entry->is_bars && covers(*node, local)) return {node};
        for (const Axis axis : {Across, Downwards})
            if (entry->is_bars && Bar{node, axis}.track().contains(local)) return {node, {node, axis}};
    }
    return {};
}

Point PaintOrder::to_local(const Node& node, Point position) const
{
    const auto entry = std::ranges::find(entries, &node, &Entry::node);
    const Point local = entry == entries.end() ? Point{} : entry->matrix.inverse() * position;
    return {tamed(local.x), tamed(local.y)};
}

static void paint_bar(const Bar& bar, Stage& stage, Canvas& canvas, bool hovered, bool gripped)
{
    const Subject whole = subject_of_bar(*bar.node, bar.axis);
    const float opacity = canvas.opacity;
    for (const auto& [tag, area] : {std::pair{"slidertrack", bar.track()}, std::pair{"sliderbar", bar.handle()}}) {
        const ComputedStyle style = stage.style_of({tag, {}, hovered, gripped, &whole}, bar.node->style);
        canvas.opacity = opacity * std::clamp(style.number(Property::Opacity), 0.f, 1.f);
        canvas.box(area, {}, style);
    }
    canvas.opacity = opacity;
}

void PaintOrder::paint(const Entry& entry, Stage& stage, Canvas& canvas, const Bar& hovered, const Bar& gripped)
{
    if (entry.opacity == 0 || entry.clip.is_empty()) return;
    Node& node = *entry.node;
    canvas.matrix = entry.matrix;
    canvas.clip = entry.clip;
    canvas.opacity = entry.opacity;
    if (entry.is_bars) {
        for (const Bar bar : {Bar{&node, Across}, Bar{&node, Downwards}})
            paint_bar(bar, stage, canvas, bar == hovered, bar == gripped);
        return;
    }
    const bool is_in_view = !entry.matrix.bounds({{}, node.box.border_box.size}).within(entry.clip).is_empty();
    if (is_in_view) for_each_part(node, [&](const Rect& part) { canvas.box(part, node.box.border, node.style); });
    if (node.content && (is_in_view || node.tag.empty())) node.content->paint(node, stage, canvas, node.box.content_area());
}

void PaintOrder::paint(Stage& stage, Canvas& canvas, const Bar& hovered, const Bar& gripped) const
{
    for (const Entry& entry : entries) paint(entry, stage, canvas, hovered, gripped);
}

void PaintOrder::paint_copy(const Node& node, Point distance, Stage& stage, Canvas& canvas) const
{
    for (Entry entry : entries) {
        if (!node.holds(entry.node)) continue;
        entry.matrix.origin = entry.matrix.origin + distance;
        entry.clip = entry.clip.moved(distance);
        paint(entry, stage, canvas, {}, {});
    }
}

static constexpr Color debug_color{255, 0, 255, 255};
constexpr float debug_size = 14;

static void write(std::string_view text, Point pen, Font& font, Stage& stage, Canvas& canvas)
{
    for (const Glyph& glyph : stage.fonts.shape(font, from_utf8(text))) {
        canvas.letter(font, glyph, debug_size, pen, debug_color);
        pen.x += glyph.advance * debug_size;
    }
}

void inspect(const Node& node, Stage& stage, Canvas& canvas)
{
    constexpr Color shade{0, 0, 0, 220};
    Properties marks;
    for (int side = 0; side < 4; ++side) marks.set(Property::BorderLeftColor + side, debug_color);
    ComputedStyle outline, panel;
    outline.apply(marks, 1);
    marks.set(Property::BackgroundColor, shade);
    panel.apply(marks, 1);
    constexpr Edges thin{{1, 1}, {1, 1}};

    const Rect area{node.corner(), node.box.border_box.size};
    canvas.matrix = {};
    canvas.clip = {{}, stage.size};
    canvas.opacity = 1;
    canvas.box(area, thin, outline);

    char place[96];
    std::snprintf(place, sizeof place, "%.5g x %.5g at %.5g, %.5g", area.size.x, area.size.y, area.start.x, area.start.y);
    std::vector<std::string> lines = describe(node.properties());
    lines.insert(lines.begin(), {node.name, place});
    if (node.sink) lines.push_back("Events: " + node.sink->describe_events());

    // On the side of the window that the node leaves free.
    constexpr float width = 520, line_height = 18, margin = 10;
    const bool is_left = area.start.x + area.size.x / 2 > stage.size.x / 2;
    const Point corner{is_left ? margin : stage.size.x - width - margin, margin};
    canvas.box({corner, {width, line_height * (float(lines.size()) + 0.5f)}}, thin, panel);
    Font& font = stage.fonts.font(outline);
    for (std::size_t i = 0; i < lines.size(); ++i)
        write(lines[i], corner + Point{margin, line_height * float(i + 1)}, font, stage, canvas);
}

}
