// Gives each node its box, as CSS does with border boxes, without minimum sizes of their own and without margins that collapse.
// What is not a flex box stacks its children.
#pragma once

#include "ui/layout/boxes/sizing.h"

namespace zarnui {

void lay_out_boxes(Node& root, const Stage& stage);

// Sizes and places the children that flow within so much content, but not what they hold. Gives the height that they take.
float arrange(Node& node, const Room& inner, bool height_is_definite);

}
