// The order in which the boxes of a tree cover each other, for painting them and for finding the one under the pointer.
#pragma once

#include "ui/layout/boxes/node.h"

namespace zarnui {

struct DrawList;

struct Bar {
    Node* node = nullptr;
    Axis axis = Across;

    // From the corner of its node.
    Rect track() const;
    Rect handle() const;
    bool operator==(const Bar&) const = default;
};

class PaintOrder {
public:
    struct Hit {
        Node* node = nullptr;
        Bar bar = {};
    };

    void build(Node& root, const Stage& stage);
    Hit hit(Point position) const;
    Point to_local(const Node& node, Point position) const;  // from its corner
    void paint(Stage& stage, Canvas& canvas, const Bar& hovered, const Bar& gripped) const;
    void paint_copy(const Node& node, Point distance, Stage& stage, Canvas& canvas) const;  // over all

private:
    struct Entry {
        Node* node;
        Matrix matrix;  // from the node's corner to the window
        Rect clip;
        float opacity;
        bool is_bars = false;
    };

    static void paint(const Entry& entry, Stage& stage, Canvas& canvas, const Bar& hovered, const Bar& gripped);
    void add_layer(const Entry& entry, float dp);
    void add(Entry entry, float dp, std::vector<Entry>& positioned);

    std::vector<Entry> entries;
};

float bar_thickness(const Node& node, Axis axis, const Stage& stage);  // of the bar that scrolls along an axis

// For the debugger: outlines a node, and lists its properties and the events that it hears.
void inspect(const Node& node, Stage& stage, Canvas& canvas);

}
