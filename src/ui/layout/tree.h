// A tree of boxes that fills the window: it is laid out and painted when it has changed, and brings input to its nodes.
//
// One thread at a time uses a tree and its nodes. What takes the stage is for the thread that draws.
#pragma once

#include "ui/layout/desktop.h"
#include "ui/layout/input_events.h"
#include "ui/layout/painting/painting.h"

namespace zarnui {

class Tree {
public:
    Node* root = nullptr;
    Node* key_receiver = nullptr;  // gets the keys while nothing has the focus; else the root does

    void lay_out(Stage& stage);
    void paint(Stage& stage, DrawList& list);  // leaves the list of the last call alone when nothing has changed
    void input(Stage& stage, const InputEvent& event);
    Desktop::Wishes wishes() const;

    bool focus(Node& node);
    void blur();
    void drop_pointer();  // nothing is hovered, pressed or dragged any more
    Node* focused() const { return focus_chain.leaf; }
    Node* hovered() const { return hover_chain.leaf; }
    std::vector<Node*> tab_stops() const;

    void scroll_into_view(Node& node, bool smooth);  // with the next layout
    bool scroll_by(Node& node, Point step);          // false when it is at that end

private:
    friend class Node;

    // A node and all above it, which are told when they join and leave.
    struct Chain {
        NodeEvent::Kind joins, leaves;
        Node* leaf = nullptr;
        std::vector<Node*> told = {};
    };
    struct Glide {
        Node* node;
        Point goal;
    };
    struct Reveal {
        Node* node;
        bool smooth;
    };
    struct Grip {
        Node* node = nullptr;
        Axis axis = Across;
        float offset = 0;  // of the pointer on the handle
    };

    void restyle(Stage& stage, Node& node, bool parent_changed, bool parent_matched);
    void forget(const Node& node);
    void move(Chain& chain, Node* leaf);
    void mark_state(Node& node, bool Subject::* state, bool on);
    static bool send(Node& target, NodeEvent event);  // false when it was stopped

    void handle(Stage& stage, const PointerMoved& event);
    void handle(Stage& stage, const PointerLeft& event);
    void handle(Stage& stage, const PointerButton& event);
    void handle(Stage& stage, const WheelTurned& event);
    void handle(Stage& stage, const KeyPressed& event);
    void handle(Stage& stage, const TextTyped& event);
    void follow_pointer();
    bool drags_copy() const;  // which is seen under the pointer
    void press(Node& target);
    void release(Node* target);
    void step_focus(int step);
    TextField* focused_field() const;
    void point_into_field(Node& node, bool selects);
    void finish_edit(const std::string& text_before);

    void reveal(const Reveal& wish);
    void glide(double seconds);
    void scroll_to(Node& node, Point offset, bool smooth);
    Point scroll_goal(const Node& node) const;
    void grip_bar();
    void drag_bar();

    bool needs_restyling = true, needs_layout = true, needs_ordering = true, needs_painting = true;
    Point size;
    uint64_t images_version = 0;
    double last_seconds = 0;
    bool inspected_hovered = false;
    PaintOrder order;

    Chain focus_chain{NodeEvent::Focus, NodeEvent::Blur}, hover_chain{NodeEvent::Enter, NodeEvent::Leave};
    std::optional<Point> pointer;
    Point press_position;
    Node *pressed = nullptr, *draggable = nullptr;
    bool dragging = false;

    Bar hovered_bar;
    Grip grip;
    std::vector<Glide> glides;
    std::vector<Reveal> reveals;
};

}
