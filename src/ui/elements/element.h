// What every part of a screen is: a box with a style, children, events and a place in the navigation.
//
// Elements are made by `ContextScope::create_element`, belong to their context and are used while it is open.
#pragma once

#include "ui/elements/events.h"
#include "ui/elements/style.h"
#include "ui/layout/boxes/node.h"

namespace zarnui {

using ElementValue = std::variant<uint32_t, float, double, std::monostate>;

double to_number(const ElementValue& value);  // 0 for none

// A grid is a list of lines of the other kind of grid, and keeps the place in the line from one to the next.
enum class NavigationType : uint32_t { Spatial = 1, Vertical, Horizontal, VerticalGrid, HorizontalGrid };

// What an element's further styles depend on. Each element switches its own; several are joined with |.
using StyleStates = uint32_t;
namespace state {
constexpr StyleStates hover = 1, focus = 2, disabled = 4, checked = 8;
}

class Element : public Style, private EventSink {
public:
    // Tags that matter are "img", "svg" and "input". Without a parent it is shown nowhere.
    Element(ResourceId id, Element* parent, uint32_t events_enabled = 0, std::string_view tag = "div",
            bool can_set_text = false);

    const ContextId context;

    bool is_element() const override { return true; }
    void set_property(Property property, const Value& value) override;
    void clear_property(Property property) override;
    const std::string& get_id() const { return node.name; }
    void set_id(const std::string& id) { node.name = id; }

    template <class T = Element, class... Arguments> T* create_child(Arguments&&... arguments)
    {
        return ContextScope(context).create_element<T>(this, std::forward<Arguments>(arguments)...);
    }
    Element* get_parent() const { return parent; }
    void set_parent(Element* new_parent);                      // of one that is shown somewhere
    bool remove_child(ResourceId child, bool destroy = true);  // false when it is none; if kept, it stays until `set_parent`
    void clear_children();

    // A style lies over the element's own properties, and over those added before it, while all of its states are on. Nothing is
    // taken back when they go off: what it sets, the element has to set too.
    void add_style(Style* style, StyleStates states);
    void set_style_enabled(StyleStates states, bool enable);
    bool is_style_enabled(StyleStates states) const { return (enabled_states & states) == states; }
    void apply_all_styles();  // after one of them was changed

    // Texts are shown from the context's next update on. Markup knows <br/>, <b>, <strong>, <em>, <p>, <h1> and <zarn-color>.
    virtual void set_text(std::string_view text);
    void set_text_unescaped(std::string_view markup);
    void set_src(std::string_view source) { node.set_source(source); }

    // "id", "src", "value", or an event such as "onclick", which calls a function of `event_listeners.h`.
    void set_attribute(const std::string& name, const std::string& value);

    // Of an "input", which edits its text itself and sends a Text event for each edit.
    std::string get_input_text() const;
    void set_input_text(std::string_view text);
    void set_password(bool is_password);

    virtual ElementValue get_input_value() { return std::monostate{}; }
    virtual void set_input_value(const ElementValue&) {}
    uint32_t get_input_value_u32();
    float get_input_value_float();

    void set_enabled(bool enable);
    bool is_enabled() const { return enabled && !parent_disabled; }

    bool focus();
    void enable_focus();          // makes it a tab stop, which Return and Space click
    bool can_have_focus() const;  // it is shown, enabled and a tab stop
    void scroll_into_view(bool smooth = false);
    bool scroll_by(float pixels);  // downwards; false when it is at that end

    void set_as_navigation_container(NavigationType type) { navigation_type = type; }
    Element* get_navigation_container() const;  // the nearest above it; null for none
    void set_nav_wrap(bool wrap) { nav_wrap = wrap; }
    void set_nav_preferred(bool preferred) { nav_preferred = preferred; }

    // In pixels, as of the last frame.
    float get_absolute_left() const { return node.corner().x; }
    float get_absolute_top() const { return node.corner().y; }
    float get_offset_top() const;  // from the nearest positioned element above it
    float get_scroll_top() const { return node.scroll.y; }
    float get_scroll_range() const { return node.box.scroll_range().y; }
    float get_client_width() const { return node.box.client_area().size.x; }
    float get_client_height() const { return node.box.client_area().size.y; }

    void register_callback(ContextId of, uint32_t callback, uint32_t user_data)
    {
        callbacks.push_back({of, callback, user_data});
    }
    void queue_update_self();  // one Update event, with the context's next update
    void deliver(const Event& event);

    static Element* of(const Node* node);  // null for none

protected:
    virtual void process_event(const Event&) {}
    virtual bool handle_navigation(NavDirection) { return false; }  // for arrows that rise from below; true stops them

    Node node;

private:
    friend class ContextScope;
    friend class Document;
    friend class NavigationSearch;

    struct StateStyle {
        Style* style;
        StyleStates states;
    };

    void on_event(NodeEvent& event) override;
    std::string describe_events() const override;
    void call_listener(const NodeEvent& event, const Event& own) const;
    void attach_to(Element& new_parent);
    void leave_parent();
    bool hears(EventType type) const { return events_enabled & events(type); }
    void retire();
    bool is_retired() const { return !node.sink; }
    void set_enabled_state(bool is_parent_disabled);

    const uint32_t events_enabled;
    const bool can_set_text;
    Element* parent = nullptr;
    std::vector<Element*> children;
    std::vector<StateStyle> styles;
    StyleStates enabled_states = 0;
    std::vector<UICallback> callbacks;
    bool enabled = true, parent_disabled = false;
    bool awaits_update = false;
    std::optional<std::string> queued_text;
    std::string input_text;  // what mods set on an element that is no input
    std::map<std::string, std::string, std::less<>> event_attributes;

    std::optional<NavigationType> navigation_type;
    bool nav_wrap = false, nav_preferred = false;
};

std::string escape_markup(std::string_view text);

}
