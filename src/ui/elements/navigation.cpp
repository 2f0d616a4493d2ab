#include "ui/elements/navigation.h"

namespace zarnui {

using enum NavigationType;

NavigationSearch::NavigationSearch(Element& root, Element& origin, NavDirection direction)
    : root(root),
      origin(origin),
      direction(direction),
      axis(direction == NavDirection::Left || direction == NavDirection::Right ? Across : Downwards),
      step(direction == NavDirection::Left || direction == NavDirection::Up ? -1 : 1)
{}

Element* NavigationSearch::find_target()
{
    const Value* const wish = origin.node.find(Property::NavUp + int(direction));
    if (const auto* leads_on = std::get_if<Keyword>(wish); leads_on && !*leads_on) return &origin;
    if (const auto* name = std::get_if<std::string>(wish); name && name->starts_with('#')) {
        Element* const named = find_by_id(root, name->substr(1));
        if (named && named->node.is_shown() && named->is_enabled() && named->node.accepts_focus()) return named;
    }

    collect(root, entries[&root]);
    Element* const next = next_in_direction();
    return next == &root ? &origin : enter_container(next);
}

Element* NavigationSearch::find_by_id(Element& parent, std::string_view id) const
{
    if (parent.get_id() == id) return &parent;
    for (Element* const child : parent.children)
        if (Element* const found = find_by_id(*child, id)) return found;
    return nullptr;
}

// The origin is listed even where it can't take the focus, so that the search can leave it.
void NavigationSearch::collect(const Element& parent, Entries& list)
{
    for (Element* const child : parent.children) {
        if (child == &origin) {
            list.push_back(child);
        } else if (!child->node.is_visible() || !child->enabled) {
            continue;
        } else if (child->navigation_type) {
            collect(*child, entries[child]);
            if (!entries[child].empty()) list.push_back(child);
        } else {
            if (child->can_have_focus()) list.push_back(child);
            collect(*child, list);
        }
    }
}

static bool is_grid(std::optional<NavigationType> type) { return type == VerticalGrid || type == HorizontalGrid; }

bool NavigationSearch::runs_along(const Element& container) const
{
    const auto type = container.navigation_type;
    return axis == Across ? type == Horizontal || type == HorizontalGrid : type == Vertical || type == VerticalGrid;
}

// Walks outwards until a container has something in the key's direction.
Element* NavigationSearch::next_in_direction()
{
    bool keeps_column = false;
    std::size_t column = 0;
    for (Element* current = &origin;;) {
        Element* const container = current->get_navigation_container();
        if (!container) return current;
        const Entries& list = entries[container];
        const auto index = std::size_t(std::ranges::find(list, current) - list.begin());
        if (index == list.size()) return nullptr;

        const NavigationType type = *container->navigation_type;
        Element* const neighbour = index + std::size_t(step) < list.size() ? list[index + std::size_t(step)] : nullptr;
        if (keeps_column && neighbour && is_grid(type) && current->navigation_type != type) {
            const Entries& line = entries[neighbour];
            return line.empty() ? neighbour : line[std::min(column, line.size() - 1)];
        }
        if (runs_along(*container) && neighbour) return neighbour;
        if (runs_along(*container) && !is_grid(type) && container->nav_wrap) return step > 0 ? list.front() : list.back();
        if (Element* const nearest = type == Spatial ? nearest_in_direction(*current, list) : nullptr) return nearest;

        keeps_column = is_grid(type) && !runs_along(*container);
        column = index;
        current = container;
    }
}

Rect NavigationSearch::area_of(const Element& element) { return element.node.box.content_area().moved(element.node.corner()); }

static float distance(const Rect& a, const Rect& b, Axis axis)
{
    return std::min(std::abs(a.start[axis] - b.end()[axis]), std::abs(a.end()[axis] - b.start[axis]));
}

Element* NavigationSearch::nearest_in_direction(const Element& current, const Entries& list) const
{
    const Rect from = area_of(current);
    Element* best = nullptr;
    std::pair<float, float> least;
    for (Element* const candidate : list) {
        const Rect to = area_of(*candidate);
        const bool lies_beyond = step > 0 ? to.start[axis] >= from.end()[axis] : to.end()[axis] <= from.start[axis];
        const std::pair way{distance(from, to, axis), distance(from, to, other(axis))};
        if (candidate == &current || !lies_beyond || (best && way >= least)) continue;
        best = candidate;
        least = way;
    }
    return best;
}

Element* NavigationSearch::enter_container(Element* element)
{
    while (element && !entries[element].empty()) {
        Entries list = entries[element];
        const auto preferred = std::ranges::find(list, true, &Element::nav_preferred);
        if (runs_along(*element)) {
            element = step > 0 ? list.front() : list.back();
        } else if (preferred != list.end()) {
            element = *preferred;
        } else {
            std::erase(list, &origin);
            const auto way_to = [from = area_of(origin)](const Element* entry) {
                return std::min(distance(from, area_of(*entry), Across), distance(from, area_of(*entry), Downwards));
            };
            element = list.empty() ? nullptr : *std::ranges::min_element(list, {}, way_to);
        }
    }
    return element;
}

}
