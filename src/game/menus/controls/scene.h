// The plates on which the menus of controls stand in the front end.
#pragma once

#include "game/menus/controls/state.h"
#include "game/menus/view_column.h"

namespace game::controls {

enum Item : s32 { RumblePlate = row_count, Title, Cursor, Button, Word, item_count };

struct Motion {
    f32 spin, cursor_size, threshold, speed, out;
};

struct Hint {
    f32 x, y_of_several, y_of_one;  // views
};

struct Furniture {
    f32 tilt;
    Hint button, word;
    f32 scales[3];  // for one view, for two, and for more
};

inline constexpr Global<Text[11]> model_names{0x8011196C};
inline constexpr Global<MenuRow[4][item_count]> items{0x80111998};
inline constexpr Global<ViewColumn> column{0x80112A98};
inline constexpr Global<u32> colour{0x801140EC}, row_colour{0x801140F0};
inline constexpr Global<Motion> motion{0x801241E8};
inline constexpr Global<Furniture> furniture{0x801241FC};
inline constexpr Global<s32[4]> has_items{0x80154618};

constexpr Text title_image{0x80120254}, cursor_image{0x80120264}, button_image{0x8012026C};
constexpr PlateImages row_images{Text{0x80120270}, Text{0x80120280}};

void lay_out_column();  // for the number of views
extern Routine<void(s8 player)> create_menu_models, update_menu_models, free_menu_models;

}
