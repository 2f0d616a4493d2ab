/*
 * Joins three things: the style that an element keeps, the node that lays it out and shows it, and
 * the events that go to handlers. Properties and texts flow down to the node. Events come up from
 * it through on_event, which turns them into the element's own kind, calls a listener named by an
 * attribute and then deliver, which serves registered callbacks and process_event. Being disabled
 * passes down from parent to children. A cleared node sink marks an element as retired, after
 * which nothing is delivered to it.
 */
#include "ui/elements/element.h"

#include "ui/elements/document.h"
#include "ui/elements/event_listeners.h"
#include "ui/layout/text/text_field.h"
#include "ui/layout/tree.h"

namespace zarnui {

// The context must be open, since the id of the open one is read here and its tree is taken for
// the node. Under a retired parent the element stays without one, and so is shown nowhere.
Element::Element(ResourceId id, Element* parent, uint32_t events_enabled, std::string_view tag, bool can_set_text)
    : Style(id),
      context(get_current_context()),
      node(ContextScope(context).tree(), tag, this),
      events_enabled(events_enabled),
      can_set_text(can_set_text)
{
    if (parent && !parent->is_retired()) attach_to(*parent);
}

Element* Element::of(const Node* node) { return node ? static_cast<Element*>(node->sink) : nullptr; }

// Stored twice: the node shows the value, and the style keeps it for apply_all_styles to start
// from.
void Element::set_property(Property property, const Value& value)
{
    node.set(property, value);
    Style::set_property(property, value);
}

void Element::clear_property(Property property)
{
    node.clear(property);
    Style::clear_property(property);
}

void Element::attach_to(Element& new_parent)
{
    parent = &new_parent;
    parent->children.push_back(this);
    parent->node.append(node);
}

void Element::leave_parent()
{
    if (parent) std::erase(std::exchange(parent, nullptr)->children, this);
}

void Element::set_parent(Element* new_parent)
{
    // Refused for an element whose node hangs nowhere, such as the root, for a retired parent or
    // one of another context, and for a parent inside this element, which would close a circle.
    if (!node.parent() || new_parent->is_retired() || new_parent->context != context || node.holds(&new_parent->node)) return;
    const ContextScope scope(context);
    const EventGuard guard;
    leave_parent();
    attach_to(*new_parent);
    set_enabled_state(!parent->is_enabled());
}

// It hears nothing any more, and waits to be freed.
void Element::retire()
{
    // First, so that nothing is delivered during the steps below.
    node.sink = nullptr;
    node.detach();
    leave_parent();
    clear_children();
}

bool Element::remove_child(ResourceId id, bool destroy)
{
    const auto found = std::ranges::find(children, id, &Element::resource_id);
    if (found == children.end()) return false;
    if (destroy) ContextScope(context).destroy_resource(id);
    else (*found)->leave_parent();
    return true;
}

void Element::clear_children()
{
    if (children.empty()) return;
    const ContextScope scope(context);
    const EventGuard guard;
    // The list is taken out first, because a child that is destroyed erases itself from children.
    for (Element* const child : std::exchange(children, {})) scope.destroy_resource(child->resource_id);
}

void Element::add_style(Style* style, StyleStates states) { styles.push_back({style, states}); }

void Element::set_style_enabled(StyleStates states, bool enable)
{
    // With hover (1) on, adding focus (2) gives 3, and taking hover off again leaves 2.
    const StyleStates wanted = enable ? enabled_states | states : enabled_states & ~states;
    if (std::exchange(enabled_states, wanted) != wanted) apply_all_styles();
}

// The node only sees what lies on top, so it is left alone where that hasn't changed.
void Element::apply_all_styles()
{
    // Own properties go in first and the styles follow in the order they were added, so a later
    // one wins where two set the same property.
    Properties topmost = properties();
    for (const auto& [style, states] : styles)
        if (is_style_enabled(states)) topmost.set_all(style->properties());
    for (const auto& [property, value] : topmost) node.set(property, value);
}

std::string escape_markup(std::string_view text)
{
    std::string markup;
    // One pass over the letters, so the ampersand of an entity just written isn't escaped again.
    for (const char letter : text) {
        switch (letter) {
        case '\n': markup += "<br/>"; break;
        case '"': markup += "&quot;"; break;
        case '&': markup += "&amp;"; break;
        case '<': markup += "&lt;"; break;
        case '>': markup += "&gt;"; break;
        default: markup += letter;
        }
    }
    return markup;
}

void Element::set_text(std::string_view text) { set_text_unescaped(escape_markup(text)); }

void Element::set_text_unescaped(std::string_view markup)
{
    if (can_set_text) ContextScope(context).set_text_queued(*this, std::string(markup));
}

void Element::set_attribute(const std::string& name, const std::string& value)
{
    if (name == "id") set_id(value);
    if (name == "src") set_src(value);
    if (name == "value") set_input_text(value);
    if (name.starts_with("on")) event_attributes[name] = value;
}

std::string Element::get_input_text() const { return node.field() ? node.field()->text() : input_text; }

void Element::set_input_text(std::string_view text)
{
    if (text == get_input_text()) return;  // the caret stays where it is
    if (node.field()) node.field()->set_text(text);
    else input_text = text;
    node.refresh(false);
}

void Element::set_password(bool is_password)
{
    if (node.field()) node.field()->is_password = is_password;
    node.refresh(false);
}

double to_number(const ElementValue& value)
{
    return std::visit(
        []<class Held>(Held held) -> double {
            if constexpr (std::is_arithmetic_v<Held>) return double(held);
            else return 0;
        },
        value);
}

uint32_t Element::get_input_value_u32()
{
    constexpr double largest = 0x1p63;
    const double value = to_number(get_input_value());
    // Keeps the cast to int64_t in range, and NaN fails the comparison and gives 0. Beyond 32 bits
    // the value wraps: -1 gives 4294967295 and 5000000000 gives 705032704, while 2.9 is cut to 2.
    return std::abs(value) < largest ? uint32_t(int64_t(value)) : 0;
}

float Element::get_input_value_float() { return float(to_number(get_input_value())); }

void Element::set_enabled(bool enable)
{
    const ContextScope scope(context);
    // An Enable handler may destroy elements, which have to stay in memory until the walk through
    // the children is over.
    const EventGuard guard;
    enabled = enable;
    set_enabled_state(parent_disabled);
}

void Element::set_enabled_state(bool is_parent_disabled)
{
    parent_disabled = is_parent_disabled;
    // Where nothing changes, the walk ends. If a child was switched off itself, enabling its
    // parent leaves it disabled, and its own children aren't visited.
    if (std::exchange(node.disabled, !is_enabled()) == !is_enabled()) return;
    if (hears(EventType::Enable)) deliver({EventType::Enable, EventEnable{is_enabled()}});
    for (Element* const child : std::vector(children)) child->set_enabled_state(node.disabled);
}

bool Element::focus()
{
    const ContextScope scope(context);
    const EventGuard guard;
    return node.tree.focus(node);
}

void Element::enable_focus()
{
    set_tab_index_auto();
    set_focusable(true);
    for (const auto direction : {NavDirection::Up, NavDirection::Down, NavDirection::Left, NavDirection::Right})
        set_nav_auto(direction);
}

bool Element::can_have_focus() const { return node.is_shown() && is_enabled() && node.is_tab_stop(); }

Element* Element::get_navigation_container() const
{
    Element* container = parent;
    while (container && !container->navigation_type) container = container->parent;
    return container;
}

void Element::scroll_into_view(bool smooth) { node.tree.scroll_into_view(node, smooth); }
bool Element::scroll_by(float pixels) { return node.tree.scroll_by(node, {0, pixels}); }

float Element::get_offset_top() const
{
    // Adds up the way through static ancestors and stops at the first positioned one, which isn't
    // counted: 10 inside a static box at 30 gives 40.
    float top = node.box.border_box.start.y;
    for (const Node* above = node.parent(); above && above->style.position() == Position::Static; above = above->parent())
        top += above->box.border_box.start.y;
    return top;
}

void Element::queue_update_self()
{
    if (!is_retired()) ContextScope(context).queue_element_update(*this);
}

void Element::deliver(const Event& event)
{
    if (is_retired()) return;
    for (const UICallback& callback : callbacks) queue_callback(resource_id, event, callback);
    process_event(event);
}

// A part of the text under the pointer comes before the element.
void Element::call_listener(const NodeEvent& event, const Event& own) const
{
    // Indexed by event.kind, so the order must be that of NodeEvent's kinds; the assertion below
    // checks just the number.
    constexpr std::string_view names[] = {"onclick",    "onmousedown", "onmouseup", "ondrag",      "onkeydown", "onmouseover",
                                          "onmouseout", "onfocus",     "onblur",    "ondragstart", "ondragend", "onchange"};
    static_assert(std::size(names) == NodeEvent::Change + 1);
    const std::string_view name = names[event.kind];
    std::optional<std::string> wish;
    // The kinds up to Drag, the first four names, are looked up in the text at the pointer's
    // place; the element's own attribute is taken if that finds none.
    if (event.kind <= NodeEvent::Drag) wish = node.find_text_attribute(name, event.position);
    if (const auto own_wish = event_attributes.find(name); !wish && own_wish != event_attributes.end()) wish = own_wish->second;
    const UiEventListener* const listener = wish && is_enabled() ? get_event_listeners().instance(*wish) : nullptr;
    if (listener) listener->process_event(own);
}

std::string Element::describe_events() const
{
    constexpr const char* names[] = {"click", "focus",  "hover",    "enable",       "drag",
                                     "text",  "update", "navigate", "mouse button", "menu action"};
    std::string text;
    for (std::size_t i = 0; i < std::size(names); ++i)
        if (hears(EventType(i + 1))) text += (text.empty() ? "" : ", ") + std::string(names[i]);
    for (const auto& [name, value] : event_attributes) text += " " + name + "=" + value;
    return callbacks.empty() ? text : text + ", for " + std::to_string(callbacks.size()) + " callbacks of mods";
}

void Element::on_event(NodeEvent& event)
{
    const auto [x, y] = event.position;
    // The listener is called whether the element hears the type or not, but only heard types reach
    // deliver, and with it the registered callbacks. A stop is kept once it is set.
    const auto tell = [&](const Event& own) {
        call_listener(event, own);
        if (hears(own.type)) deliver(own);
        event.stopped |= own.stopped;
    };
    if (event.kind == NodeEvent::Focus) context.get_root_element()->capture_focus();

    switch (event.kind) {
    case NodeEvent::Click: return tell({EventType::Click, EventClick{x, y}});
    case NodeEvent::Press: return tell({EventType::MouseButton, EventMouseButton{x, y, event.button, true}});
    case NodeEvent::Release: return tell({EventType::MouseButton, EventMouseButton{x, y, event.button, false}});
    case NodeEvent::DragStart: return tell({EventType::Drag, EventDrag{x, y, DragPhase::Start}});
    case NodeEvent::Drag: return tell({EventType::Drag, EventDrag{x, y, DragPhase::Move}});
    case NodeEvent::DragEnd: return tell({EventType::Drag, EventDrag{x, y, DragPhase::End}});
    case NodeEvent::Enter: return tell({EventType::Hover, EventHover{true}});
    case NodeEvent::Leave: return tell({EventType::Hover, EventHover{false}});
    case NodeEvent::Focus: return tell({EventType::Focus, EventFocus{true}});
    case NodeEvent::Blur: return tell({EventType::Focus, EventFocus{false}});
    case NodeEvent::Change: return tell({EventType::Text, EventText{get_input_text()}});
    case NodeEvent::Key: break;
    }

    // In the order of NavDirection, because the index found is cast to it: SDLK_DOWN is third and
    // gives NavDirection(2).
    constexpr SDL_Keycode arrows[] = {SDLK_UP, SDLK_RIGHT, SDLK_DOWN, SDLK_LEFT};
    if (const SDL_Keycode* const arrow = std::ranges::find(arrows, event.key); arrow != std::end(arrows)) {
        const auto direction = NavDirection(arrow - arrows);
        // An arrow pressed on this element itself isn't navigated here but told as a Navigate
        // event. One from below is tried as navigation first, and told if that doesn't stop it.
        event.stopped = hears(EventType::Navigate) && !event.at_target && handle_navigation(direction);
        if (!event.stopped) tell({EventType::Navigate, EventNavigate{direction}});
    } else if (const MenuAction action = get_menu_action(event.key); action != MenuAction::None) {
        tell({EventType::MenuAction, EventMenuAction{action}});
    }
}

}
