// Flex boxes of one line.
#pragma once

#include "ui/layout/boxes/sizing.h"

namespace zarnui {

// The inner height is missing while it is being measured. Gives the height that the children take.
float arrange_flex(Node& flex, const Room& inner, const Room& room);

// Where an absolute child of this size stands that doesn't say where.
float place_alone(const Node& flex, Axis axis, float size);

}
