// The picture of a key, a button or a stick's direction.
#pragma once

#include "input/input_field.h"
#include "ui/widgets/boxes.h"

namespace zarnui {

void add_glyph(Element* parent, zarninput::InputField field);

}
