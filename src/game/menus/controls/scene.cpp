/*
 * Keeps each player's plates, title, cursor and hints in the scene: made when his menu is entered,
 * moved with each update, and freed when he leaves. The moves go through the shared column, so
 * lay_out_column has to run first. has_items tells whether a player has his items, and the drawing
 * of the labels goes by it too.
 */
#include "game/menus/controls/scene.h"

#include "game/core/race_rules.h"

#include <algorithm>

namespace game::controls {

constexpr Global<s32[4]> snaps{0x80154630};
constexpr Global<f32[4]> cursor_speeds{0x80154648}, row_speeds{0x80154FC0};

constexpr f32 cursor_aside = -110, rumble_plate_aside = 120;

void lay_out_column()
{
    // Three and four views share the last scale.
    const f32 scale = furniture->scales[std::clamp<s32>(view_count, 1, 3) - 1];
    column = ViewColumn{1, {scale, 40, view_count > 2 ? -30.0f : 0.0f, view_count == 1 ? 120.0f : 95.0f, -120, 300, 225}};
}

static void place_hint(MenuItem& item, const Hint& at, f32 scale)
{
    place_item(item, {at.x, view_count > 1 ? at.y_of_several : at.y_of_one, hint_depth}, furniture->tilt, scale);
}

GAME_ROUTINE(0x800D8C58, void, create_menu_models, stack)(s8 player)
{
    auto& own = items[player];
    // The bits set are those of models 0, 1, 2, 9 and 10, whose nodes get plate_flags.
    create_items_in_view(own, {model_names, 0b110'0000'0111, colour}, player);
    set_item_image(own[Title], title_image);
    set_item_image(own[Cursor], cursor_image);
    set_item_image(own[Button], button_image);
    place_item(own[Title], {0, title_level(), title_depth}, furniture->tilt);
    place_hint(own[Button], furniture->button, hint_button_scale);
    place_hint(own[Word], furniture->word, 1);
    has_items[player] = snaps[player] = 1;
    views_reset_all();
}

GAME_ROUTINE(0x800D816C, void, update_menu_models, t2)(s8 player)
{
    if (!has_items[player]) return;
    auto& own = items[player];
    // Set on creation and cleared as it is read, so only the first update puts things in place at
    // once; later ones glide.
    const bool snap = std::exchange(snaps[player], 0);
    const PlateStyle style{motion->speed, motion->threshold, motion->out, row_images};
    MovingList list = column->move(player, row_colour, line_of(cursors[player]), line_of(row_count), snap);
    list.lead_cursor(own[Cursor], cursor_aside, cursor_speeds[player], motion);
    for (s32 row = 0; row < row_count; ++row) {
        const f32 aside = row == Rumble ? -60.0f : row == Defaults ? -20.0f : -40.0f;
        slide_plate(own[row], style, row == cursors[player], snap);
        list.add_row(own[row], style, aside, is_listed(row), row_speeds[player]);
    }
    list.end_rows(row_speeds[player]);
    // The two plates of the row tilt as one. The slide is copied after the loop, when that of
    // Rumble has been moved for this frame.
    own[RumblePlate].slide = own[Rumble].slide;
    list.add_beside(own[RumblePlate], own[Rumble], style, rumble_plate_aside);
}

GAME_ROUTINE(0x800D7D40, void, free_menu_models, s4)(s8 player)
{
    // free_item passes over an item without a node, so a player who has no items can be given here
    // too, as close_controls_screen does for each port.
    for (MenuItem& item : items[player]) free_item(item);
    has_items[player] = 0;
}

}
