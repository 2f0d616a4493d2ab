// What stands around a screen's column: the plate of its title, and two buttons, each with a word for what it does.
#pragma once

#include "game/menus/column.h"

namespace game::frontend {

// Of a screen with one view and no scrolling.
struct ColumnLayout {
    f32 scale, spacing, x, top, depth, cursor_depth;
};

void place_title(MenuItem& title, Text image, f32 tilt, f32 y = 115);
void place_button_hint(MenuItem& button, MenuItem& word, Text image, f32 tilt, f32 button_x, f32 word_x, f32 y);

}
