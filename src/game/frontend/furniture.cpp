#include "game/frontend/furniture.h"

#include "game/core/race_rules.h"

namespace game::frontend {

void place_title(MenuItem& title, Text image, f32 tilt, f32 y)
{
    set_item_image(title, image);
    place_item(title, {0, y, title_depth}, tilt);
}

void place_button_hint(MenuItem& button, MenuItem& word, Text image, f32 tilt, f32 button_x, f32 word_x, f32 y)
{
    set_item_image(button, image);
    place_item(button, {button_x, y, hint_depth}, tilt, hint_button_scale);
    place_item(word, {word_x, y, hint_depth}, tilt);
}

void ViewHints::place(Ptr<MenuRow> items, Text first_image, Text second_image) const
{
    const f32 y = view_count == 1 ? y_of_one : y_of_several;
    place_button_hint(items[0], items[1], first_image, tilt, first_button_x, first_word_x, y);
    rotate_matrix_z(first_word_turn, items[1].transform.rotation);
    place_button_hint(items[2], items[3], second_image, tilt, second_button_x, second_word_x, y);
}

}
