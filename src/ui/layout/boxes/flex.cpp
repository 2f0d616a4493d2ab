#include "ui/layout/boxes/flex.h"

#include "ui/layout/boxes/layout.h"

namespace zarnui {

namespace {

struct Item : Sizing {
    using Sizing::Sizing;

    float base = 0, size = 0;  // along the line
    float excess = 0;          // that its limits have added
    float above_baseline = 0;  // with the margin; nothing where items don't share one
    bool is_settled = false;

    Rect& area() const { return node->box.border_box; }
    void keep_content_whole() { least.x = std::max(least.x, std::min(narrowest(), given[Across].value_or(most.x))); }
};

bool is_reversed(const Node& flex)
{
    const auto direction = flex.style.keyword<FlexDirection>(Property::FlexDirection);
    return direction == FlexDirection::RowReverse || direction == FlexDirection::ColumnReverse;
}

// The free room before the first item, and between two.
std::pair<float, float> justify(const Node& flex, float free, float count)
{
    const float spare = std::max(free, 0.f);
    switch (flex.style.keyword<JustifyContent>(Property::JustifyContent)) {
    case JustifyContent::FlexEnd: return {free, 0.f};
    case JustifyContent::Center: return {free / 2, 0.f};
    case JustifyContent::SpaceBetween: return {0.f, spare / std::max(count - 1, 1.f)};
    case JustifyContent::SpaceAround: return {spare / count / 2, spare / count};
    case JustifyContent::SpaceEvenly: return {spare / (count + 1), spare / (count + 1)};
    default: return {0.f, 0.f};
    }
}

float align(const Node& flex, float free)
{
    const auto alignment = flex.style.keyword<AlignItems>(Property::AlignItems);
    return alignment == AlignItems::FlexEnd ? free : alignment == AlignItems::Center ? free / 2 : 0;
}

class Line {
    const Node& flex;
    const Room& room;
    const Axis main = main_axis(flex), cross = other(main);
    const float between = gap(flex, main_axis(flex), room);
    const bool shares_baseline = main == Across && flex.style.keyword<AlignItems>(Property::AlignItems) == AlignItems::Baseline;
    float above_baseline = 0;
    std::vector<Item> items;

    bool stretches(const Item& item) const
    {
        return flex.style.keyword<AlignItems>(Property::AlignItems) == AlignItems::Stretch && !item.given[cross] &&
               !item.has_auto_margin(cross, false) && !item.has_auto_margin(cross, true);
    }

    void add(Node& child)
    {
        Item& item = items.emplace_back(child, room);
        const float width = *room[Across];
        if (main == Across && child.style.length(Property::MinWidth).is_auto()) item.keep_content_whole();
        if (main == Downwards)
            item.area().size.x =
                stretches(item) ? item.limited(Across, width - item.margins(Across)) : item.fitting_width(width);

        const Length basis = child.style.length(Property::FlexBasis);
        const std::optional<float> base = basis.is_auto() ? item.given[main] : resolve(basis, room[main]);
        item.base = base ? *base : main == Across ? item.widest() : item.needed_height(item.area().size.x);
        item.base = std::max(item.base, child.box.frame().sum()[main]);
        item.size = item.limited(main, item.base);
        child.box.height_is_definite = main == Across ? item.given[Downwards] || stretches(item) : base || room[Downwards];
    }

    float factor(const Item& item, bool grows) const
    {
        return std::max(item.node->style.number(grows ? Property::FlexGrow : Property::FlexShrink), 0.f);
    }

    // Large items shrink more than small ones.
    float weight(const Item& item, bool grows) const
    {
        return factor(item, grows) * (grows ? 1 : item.base - item.node->box.frame().sum()[main]);
    }

    float free_room(float length)
    {
        for (Item& item : items)
            if (!item.is_settled) item.size = item.base;
        return length - taken();
    }

    // Shares the free room among the items, and settles those that meet a limit. False when none is left.
    bool share(float length, bool grows, float first_free)
    {
        float factors = 0, weights = 0, excess = 0;
        for (const Item& item : items)
            if (!item.is_settled) factors += factor(item, grows), weights += weight(item, grows);
        float free = free_room(length);
        if (std::abs(first_free * factors) < std::abs(free) && factors < 1) free = first_free * factors;
        for (Item& item : items) {
            if (item.is_settled) continue;
            const float wanted = item.base + (weights > 0 ? free * weight(item, grows) / weights : 0);
            item.size = item.limited(main, wanted);
            excess += item.excess = item.size - wanted;
        }
        bool settled_one = false;
        for (Item& item : items)
            if (!item.is_settled && item.excess * excess > 0) settled_one = item.is_settled = true;
        return settled_one;
    }

public:
    Line(Node& flex, const Room& room) : flex(flex), room(room)
    {
        items.reserve(flex.children().size());
        for (Node* const child : flex.children())
            if (is_shown_in_flow(*child)) add(*child);
    }

    float taken() const
    {
        float length = items.empty() ? 0 : -between;
        for (const Item& item : items) length += item.size + item.margins(main) + between;
        return length;
    }

    void fit(float length)
    {
        const bool grows = taken() < length;
        for (Item& item : items)
            item.is_settled = factor(item, grows) == 0 || (grows ? item.base > item.size : item.base < item.size);
        const float first_free = free_room(length);
        while (share(length, grows, first_free)) {}
    }

    float tallest()
    {
        float below_baseline = 0;
        for (Item& item : items) {
            const float height = item.height_for(item.size);
            if (shares_baseline) {
                item.area().size = {item.size, height};
                item.above_baseline = item.node->box.margin.before.y + baseline(*item.node, false).value_or(height);
                above_baseline = std::max(above_baseline, item.above_baseline);
            }
            below_baseline = std::max(below_baseline, height + item.margins(Downwards) - item.above_baseline);
        }
        return above_baseline + below_baseline;
    }

    void place_along(float length)
    {
        const float free = length - taken();
        float auto_margins = 0;
        for (const Item& item : items)
            auto_margins += float(item.has_auto_margin(main, false) + item.has_auto_margin(main, true));
        const float auto_margin = free > 0 && auto_margins > 0 ? free / auto_margins : 0;
        auto [pen, spacing] = justify(flex, auto_margin > 0 ? 0 : free, float(items.size()));
        for (const Item& item : items) {
            const float before = item.node->box.margin.before[main] + auto_margin * item.has_auto_margin(main, false);
            const float outer =
                before + item.size + item.node->box.margin.after[main] + auto_margin * item.has_auto_margin(main, true);
            item.area().size[main] = item.size;
            item.area().start[main] = flex.box.frame().before[main] + (is_reversed(flex) ? length - pen - outer : pen) + before;
            pen += outer + between + spacing;
        }
    }

    void place_across(float thickness)
    {
        if (shares_baseline) tallest();
        for (const Item& item : items) {
            const float available = thickness - item.margins(cross);
            if (main == Across)
                item.area().size.y = stretches(item) ? item.limited(cross, available) : item.height_for(item.size);
            const float free = available - item.area().size[cross];
            const bool has_auto_margin = item.has_auto_margin(cross, false) || item.has_auto_margin(cross, true);
            const float offset = shares_baseline ? above_baseline - item.above_baseline : align(flex, free);
            item.area().start[cross] = flex.box.frame().before[cross] + item.node->box.margin.before[cross] +
                                       (has_auto_margin ? item.share_auto_margins(cross, free) : offset);
        }
    }
};

}

float arrange_flex(Node& flex, const Room& inner, const Room& room)
{
    const Axis main = main_axis(flex);
    Line line(flex, room);
    if (inner[main]) line.fit(*inner[main]);
    if (!inner[Downwards]) return std::max(main == Across ? line.tallest() : line.taken(), 0.f);
    line.place_along(*inner[main]);
    line.place_across(*inner[other(main)]);
    return *inner[Downwards];
}

float place_alone(const Node& flex, Axis axis, float size)
{
    const Rect content = flex.box.content_area();
    const float free = content.size[axis] - size;
    if (axis != main_axis(flex)) return content.start[axis] + align(flex, free);
    const float offset = justify(flex, free, 1).first;
    return content.start[axis] + (is_reversed(flex) ? free - offset : offset);
}

}
