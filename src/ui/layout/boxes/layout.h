// Gives each node its box, as CSS does with border boxes, without minimum sizes of their own and without margins that collapse.
// What is neither a flex box nor a table stacks its children, those that stand in lines together.
#pragma once

#include "ui/layout/boxes/sizing.h"

#include <span>

namespace zarnui {

void lay_out_boxes(Node& root, const Stage& stage);

// Sizes and places the children that flow within so much content, but not what they hold. Gives the height that they take.
float arrange(Node& node, const Room& inner, bool height_is_definite);

// From the top of a node that has its size; none where it holds no text.
std::optional<float> baseline(Node& node, bool of_last_line);

// For nodes, the outermost first, whose places count from the corner of the box that has placed them.
void move_into_parents(std::span<Node* const> nodes);

}
