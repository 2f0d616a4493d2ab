// One box of a tree. Whoever makes a node owns it; parent and children only point at each other.
#pragma once

#include "ui/layout/boxes/content.h"
#include "ui/layout/boxes/style_sheet.h"

#include <memory>
#include <utility>

#include <SDL_keycode.h>

namespace zarnui {

class TextField;
class Tree;

struct NodeEvent {
    enum Kind {
        // These rise from their target to the root, until somebody stops them.
        Click,
        Press,
        Release,
        Drag,
        Key,
        // These only reach their target. A node is hovered or has the focus while one below it is or has.
        Enter,
        Leave,
        Focus,
        Blur,
        DragStart,
        DragEnd,
        Change,
    };

    Kind kind;
    Point position = {};
    uint32_t button = 0;
    SDL_Keycode key = SDLK_UNKNOWN;
    bool at_target = true;
    bool stopped = false;
};

// It may change the tree in any way, but no node may be freed before the call to the tree that caused the event has returned.
class EventSink {
public:
    virtual void on_event(NodeEvent& event) = 0;
    virtual std::string describe_events() const { return {}; }  // for the debugger

protected:
    ~EventSink() = default;
};

// What the layout has found, in pixels.
struct Box {
    Rect border_box;  // from the parent's corner, as if that were not scrolled
    Edges margin, border, padding;
    Point bars;    // the room that scroll bars take from each axis
    Point extent;  // of what the box holds, from the corner of its padding
    bool height_is_definite = false;
    bool has_placed_children = false;  // its parent did that, as it does for parts of tables and lines
    std::vector<Rect> fragments;       // of a box that is broken into several lines

    // Measures that are asked for several times in one layout.
    std::optional<float> widest, narrowest;
    struct Measured {
        float width, height;
    };
    std::optional<Measured> measured;
    struct Baseline {
        Point size;
        bool is_last;
        std::optional<float> from_top;
    };
    std::optional<Baseline> baseline;

    Edges frame() const { return border + padding + Edges{{}, bars}; }
    Rect client_area() const { return Rect{{}, border_box.size}.inset(border + Edges{{}, bars}); }
    Rect content_area() const { return Rect{{}, border_box.size}.inset(frame()); }

    // Less than half a pixel comes from rounding, and nobody could scroll it.
    Point scroll_range() const
    {
        const auto noticed = [](float range) { return range > 0.5f ? range : 0; };
        const Point range = Rect::between(client_area().size, extent).size;
        return {noticed(range.x), noticed(range.y)};
    }
};

class Node {
public:
    // An "img" shows the image that its source names, an "svg" that asset, an "input" a text that can be edited.
    Node(Tree& tree, std::string_view tag, EventSink* sink = nullptr);
    ~Node();
    Node(const Node&) = delete;

    Tree& tree;
    const std::string tag;
    EventSink* sink;
    std::string name;
    bool disabled = false;

    void append(Node& child);  // takes it from its parent
    void detach();
    Node* parent() const { return parent_node; }
    const std::vector<Node*>& children() const { return child_nodes; }
    bool holds(const Node* node) const;  // it is this one or lies below it

    void set(Property property, const Value& value);
    void clear(Property property);
    const Value* find(Property property) const;  // its own value, else the sheet's
    Properties properties() const;

    void set_markup(std::string_view markup);
    std::optional<std::string> find_text_attribute(std::string_view name, Point position) const;  // there in the window
    void set_source(std::string_view source);
    const std::string& source() const { return picture_source; }
    TextField* field() const;  // of an "input"
    void refresh(bool moves);  // after a change to its content

    // These need no layout.
    bool is_visible() const;  // by its own properties
    bool is_shown() const;    // and so are all above it, up to the root
    bool accepts_focus() const;
    bool is_tab_stop() const;

    // As of the last layout.
    ComputedStyle style;
    Extent letters;  // of its font
    Subject subject;
    Box box;
    Point scroll;
    std::unique_ptr<Content> content;
    Point corner() const;  // in the window, without transforms

private:
    friend class Tree;

    template <class T> std::optional<T> find_keyword(Property property) const;

    Node* parent_node = nullptr;
    std::vector<Node*> child_nodes;
    std::unique_ptr<Node> text_node;  // the first child, so that a flex box can place its text
    std::string picture_source;
    Properties own, from_sheet;
    bool needs_matching = true, needs_restyling = true;
};

}
