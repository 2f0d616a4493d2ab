#include "game/frontend/furniture.h"

namespace game::frontend {

constexpr f32 title_depth = 200, hint_depth = 100, button_scale = 0.5;

void place_title(MenuItem& title, Text image, f32 tilt, f32 y)
{
    set_item_image(title, image);
    place_item(title, {0, y, title_depth}, tilt);
}

void place_button_hint(MenuItem& button, MenuItem& word, Text image, f32 tilt, f32 button_x, f32 word_x, f32 y)
{
    set_item_image(button, image);
    place_item(button, {button_x, y, hint_depth}, tilt, button_scale);
    place_item(word, {word_x, y, hint_depth}, tilt);
}

}
