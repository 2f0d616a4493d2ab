// The picture of a key, a button or a stick's direction.
#pragma once

#include "input/input_field.h"
#include "ui/widgets/boxes.h"

namespace zarnui {

void add_glyph(Element* parent, zarninput::InputField field);

// Keys are named by what is printed on them. For the main thread, at the start and whenever the player's keyboard has changed.
void read_key_names();

}
