// What stands around a screen's column: the plate of its title, and two buttons, each with a word for what it does.
#pragma once

#include "game/menus/column.h"

namespace game::frontend {

// Of a screen with one view and no scrolling.
struct ColumnLayout {
    f32 scale, spacing, x, top, depth, cursor_depth;
};

struct FixturePlaces {
    f32 tilt, first_y, first_button_x, first_word_turn, first_word_x, second_y, second_button_x, second_word_x;
};

// The same, of a screen that has one height for both hints.
struct HintRow {
    f32 tilt, y, first_button_x, first_word_turn, first_word_x, second_button_x, second_word_x;

    FixturePlaces places() const
    {
        return {tilt, y, first_button_x, first_word_turn, first_word_x, y, second_button_x, second_word_x};
    }
};

void place_title(MenuItem& title, Text image, f32 tilt, f32 y = 115);
void place_button_hint(MenuItem& button, MenuItem& word, Text image, f32 tilt, f32 button_x, f32 word_x, f32 y);

// Of a screen on which each player has a view.
struct ViewHints {
    f32 tilt, first_button_x, y_of_several;
    GAP(0x0C, 0x10)
    f32 y_of_one;
    GAP(0x14, 0x18)
    f32 first_word_turn, first_word_x, second_button_x, second_word_x;

    void place(Ptr<MenuRow> items, Text first_image, Text second_image) const;  // a button and its word, twice
};

}
