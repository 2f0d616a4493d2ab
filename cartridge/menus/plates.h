// What the screens of the front end are built of. A unit at the depth of a column is a little more than half a pixel.
#pragma once

#include "cartridge/models/model_file.h"
#include "game/frontend/menu_scene.h"

namespace cartridge {

// Adds to the models and images that every screen of the front end finds: a static variable beside the subject.
struct MenuModels {
    explicit MenuModels(void (*add)(ModelFile& file));
};

// The shared models are "plate", "narrow plate", "wide plate", "title plate", "cursor", "button", and the words "choose"
// and "back". These are their images, and short enough for every screen's room.
constexpr const char *image_at_rest = "rest", *image_out = "out", *image_of_title = "head", *image_of_cursor = "cursor";
constexpr const char *image_of_a = "a", *image_of_b = "b";

// It faces the camera, and its sides slant. Its node can give it another image.
Model plate(f32 left, f32 right, f32 height = 30, const char* image = image_at_rest);

constexpr f32 plate_threshold = 0.15f, plate_out = 0.3f, plate_speed = 2, cursor_spin = 6.2832f, cursor_size = 0.4f;
constexpr f32 hint_y = -60, choose_button_x = -52, choose_word_x = -26, back_button_x = 18, back_word_x = 44;
constexpr f32 low_hint_y = -62;      // below many rows
constexpr f32 hint_y_of_view = -61;  // the lower views end with the window
constexpr game::frontend::HintRow hints_at(f32 y)
{
    return {0, y, choose_button_x, 0, choose_word_x, back_button_x, back_word_x};
}
// Below the longest panels there is only room for "small button", "small choose" and "small back".
constexpr f32 small_hint_size = 0.65f, small_word_aside = small_hint_size * (choose_word_x - choose_button_x);
constexpr game::frontend::HintRow small_hints{
    0, -63.5f, choose_button_x, 0, choose_button_x + small_word_aside, back_button_x, back_button_x + small_word_aside};

void put_hints(const Global<game::frontend::ViewHints>& hints);
void put_text(game::Text place, std::string_view text);
void put_names(Ptr<game::Text> table, std::initializer_list<const char*> names);
void put_images(const game::frontend::FixtureImages& images);
void put_images(const game::PlateImages& images);

// Gives each item its model, by its place among the screen's names.
template <class Item> void put_items(Ptr<Item> items, std::initializer_list<s32> models)
{
    for (const s32 model : models) {
        items->model = model;
        items->node = -1;
        ++items;
    }
}

}
