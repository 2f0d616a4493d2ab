// How large a box may and wants to be. All sizes include padding and border.
#pragma once

#include "ui/layout/boxes/node.h"

namespace zarnui {

// What percent refer to. Where that depends on the box itself, they count as nothing said.
using Room = std::array<std::optional<float>, 2>;

std::optional<float> resolve(Length length, std::optional<float> whole);

bool is_shown_in_flow(const Node& node);
bool is_flex(const Node& node);
bool is_table(const Node& node);
Axis main_axis(const Node& flex);
float gap(const Node& node, Axis axis, const Room& room);

class Sizing {
public:
    Sizing(Node& node, const Room& room);  // also gives the node's box its margins, border and padding

    Node* node;
    Room given;

    float limited(Axis axis, float size) const { return std::max(std::min(size, most[axis]), least[axis]); }
    bool is_picture() const { return node->content && node->content->aspect(); }
    bool has_auto_margin(Axis axis, bool after) const
    {
        return node->style.length(Property::MarginLeft + axis + 2 * after).is_auto();
    }
    float margins(Axis axis) const { return node->box.margin.sum()[axis]; }

    // What it holds needs so much.
    float widest() const;
    float narrowest() const;
    float needed_height(float width) const;

    // The given sizes, or else what is needed, within the limits.
    float fitting_width(float available) const;  // with the margins
    float height_for(float width) const
    {
        return limited(Downwards, given[Downwards] ? *given[Downwards] : needed_height(width));
    }

    float share_auto_margins(Axis axis, float free) const;  // gives the part before the box

protected:
    Point least, most;
};

}
