/*
 * Moves the focus for a whole screen: by the pointer, by arrow keys and by letting go. The work is
 * done on the node tree that the elements of the context share, and its answers are turned back
 * into elements. Calls that can take the focus away hold an event guard, since handlers may
 * destroy elements meanwhile.
 */
#include "ui/elements/document.h"

#include "ui/elements/navigation.h"
#include "ui/layout/tree.h"

namespace zarnui {

Document::Document(ResourceId id)
    : Element(id, nullptr, events(EventType::Focus, EventType::Update, EventType::Navigate), "body")
{
    node.tree.root = &node;
    set_width(100, Unit::Percent);
    set_height(100, Unit::Percent);
    set_as_navigation_container(NavigationType::Vertical);
}

Element* Document::first_tab_stop() const
{
    const std::vector<Node*> stops = node.tree.tab_stops();
    return stops.empty() ? nullptr : of(stops.front());
}

Element* Document::pointed_element() const
{
    // Climbs to the nearest element that hears Hover, so a part that doesn't hear it counts as the
    // one around it.
    const Node* hovered = node.tree.hovered();
    while (hovered && !(of(hovered) && of(hovered)->hears(EventType::Hover))) hovered = hovered->parent();
    return of(hovered);
}

void Document::blur()
{
    const ContextScope scope(context);
    const EventGuard guard;
    node.tree.blur();
}

void Document::let_go()
{
    const ContextScope scope(context);
    const EventGuard guard;
    node.tree.drop_pointer();
    node.tree.blur();
}

void Document::follow_pointer(bool keeps_focus)
{
    Element* const pointed = pointed_element();
    const Node* const focused = node.tree.focused();
    // Without keeps_focus, the focus stays if the pointed element contains it or if it is in a
    // text field, so typing goes on when the mouse moves.
    if (Element* const wanted = pointed ? pointed : autofocus_element.load(); keeps_focus && wanted) wanted->focus();
    else if (pointed && focused && !pointed->node.holds(focused) && !focused->field()) blur();
}

void Document::set_key_receiver(Element* element) { node.tree.key_receiver = element ? &element->node : nullptr; }

void Document::capture_focus() { last_focused_element = of(node.tree.focused()); }

void Document::forget_element(Element* element)
{
    // Otherwise these pointers would outlive the element.
    if (last_focused_element == element) last_focused_element = nullptr;
    if (autofocus_element == element) autofocus_element = nullptr;
}

bool Document::handle_navigation(NavDirection direction)
{
    Element* const origin = of(node.tree.focused());
    Element* const target = origin ? NavigationSearch(*this, *origin, direction).find_target() : nullptr;
    if (target) target->focus();
    return target;
}

}
