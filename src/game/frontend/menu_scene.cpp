#include "game/frontend/menu_scene.h"

#include "game/core/race_rules.h"

namespace game::frontend {

FixturePlaces ViewHints::places() const
{
    const f32 y = view_count == 1 ? y_of_one : y_of_several;
    return {tilt, y, first_button_x, first_word_turn, first_word_x, y, second_button_x, second_word_x};
}

void place_fixture(MenuItem& item, Fixture which, const FixtureImages& images, const FixturePlaces& at, f32 title_y)
{
    const auto place = [&](f32 x, f32 y, f32 scale = 1) { place_item(item, {x, y, hint_depth}, at.tilt, scale); };
    switch (which) {
    case TitlePlate: set_item_image(item, images.title); return place_item(item, {0, title_y, title_depth}, at.tilt);
    case CursorItem: return set_item_image(item, images.cursor);
    case FirstButtonItem:
        set_item_image(item, images.first_button);
        return place(at.first_button_x, at.first_y, hint_button_scale);
    case FirstWordItem: place(at.first_word_x, at.first_y); return rotate_matrix_z(at.first_word_turn, item.transform.rotation);
    case SecondButtonItem:
        set_item_image(item, images.second_button);
        return place(at.second_button_x, at.second_y, hint_button_scale);
    default: return place(at.second_word_x, at.second_y);
    }
}

}
