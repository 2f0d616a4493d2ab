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
    const ContextScope scope(context);
    const EventGuard guard;
    const Node *const focused = node.tree.focused(), *const pointed = node.tree.hovered();
    if (!focused || !pointed || focused->holds(pointed) || focused->field()) return;
    if (!keeps_focus) node.tree.blur();
    else if (hovered_element && hovered_element->node.holds(pointed)) hovered_element->focus();
}

void Document::set_key_receiver(Element* element) { node.tree.key_receiver = element ? &element->node : nullptr; }

void Document::capture_focus() { last_focused_element = of(node.tree.focused()); }

void Document::set_hovered_element(Element* element)
{
    if (element->check_focusable() == FocusCheck::Focusable) hovered_element = element;
}

void Document::forget_element(Element* element)
{
    if (last_focused_element == element) last_focused_element = nullptr;
    if (autofocus_element == element) autofocus_element = nullptr;
    if (hovered_element == element) hovered_element = nullptr;
}

bool Document::handle_navigation(NavDirection direction)
{
    Element* const origin = of(node.tree.focused());
    Element* const target = origin ? NavigationSearch(*this, *origin, direction).find_target() : nullptr;
    if (target) target->focus();
    return target;
}

}
