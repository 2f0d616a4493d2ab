// Where an arrow key moves the focus.
#pragma once

#include "ui/elements/element.h"

#include <map>

namespace zarnui {

class NavigationSearch {
public:
    NavigationSearch(Element& root, Element& origin, NavDirection direction);

    // The origin itself where the key leads nowhere; null where it can't be used at all.
    Element* find_target();

private:
    using Entries = std::vector<Element*>;

    void collect(const Element& parent, Entries& list);
    Element* find_by_id(Element& parent, std::string_view id) const;
    Element* next_in_direction();
    Element* nearest_in_direction(const Element& current, const Entries& list) const;
    Element* enter_container(Element* element);
    bool runs_along(const Element& container) const;
    static Rect area_of(const Element& element);

    Element &root, &origin;
    const NavDirection direction;
    const Axis axis;
    const int step;
    std::map<const Element*, Entries> entries;  // of each container
};

}
