#include "game/frontend/profiles/scene.h"

#include "game/core/race_rules.h"
#include "game/menus/backdrop.h"
#include "game/menus/settings_screens.h"
#include "game/scene/viewports.h"

namespace game::frontend::profiles {

constexpr Global<ElementGroup> group{0x803B5ED8};
constexpr Global<f32[4]> cursor_speeds{0x803BA8A0}, row_speeds{0x803BA8F8};

constexpr u8 box_alpha = 192;
constexpr f32 usual_projection_angle = 90;

void hide_box(s32 player) { update_hud_element_group(boxes[player], -20, 0, -10, 10); }

static void show(s32 player, const MenuItem& item, bool visible)
{
    node_set_flags(node_of(item), SetFlags::Node, all_views);
    if (visible) show_item(item, true, 1u << player);
}

static void build_items(s32 player)
{
    auto& own = items[player];
    for (MenuItem& item : own) {
        create_item(item, model_names, item.model <= 2 || (item.model >= port_model && item.model <= message_model), colour);
        show(player, item, true);
    }
    const Furniture& at = furniture;
    const f32 y = player_count == 1 ? at.y_of_one : at.y_of_several;
    place_title(own[Title], title_image, at.tilt, player_count == 1 ? 115.0f : 105.0f);
    set_item_image(own[Cursor], cursor_image);
    place_button_hint(own[FirstButton], own[FirstWord], first_button_image, at.tilt, at.first_button_x, at.first_word_x, y);
    rotate_matrix_z(at.first_word_turn, own[FirstWord].transform.rotation);
    place_button_hint(own[SecondButton], own[SecondWord], second_button_image, at.tilt, at.second_button_x, at.second_word_x,
                      y);
}

void build_scene()
{
    for (s32 player = 0; player < player_count; ++player) {
        build_items(player);
        views_reset_all();
    }
    view_count = player_count == 3 ? 4 : player_count;
    const f32 scale = view_count == 1 ? 1 : view_count == 2 ? furniture->scale_of_two : furniture->scale_of_four;
    layout = Layout{1, scale, 40, 0, view_count == 1 ? 100.0f : 69.0f, -120, 300, 225};
    setup_menu_viewports();
    create_view_overlays();
    for (s32 player = 0; player < player_count; ++player)
        boxes[player] = open_text_panel(-20, 0, -10, 10, box_alpha, nullptr, 0, 0);
    group = start_hud_element_group(0, 0, address_of(panel), 1);
}

// A plate on the right, which goes with a row.
static void accompany(s32 player, MenuRow& plate, const MenuRow& row, f32 x, const PlateStyle& style, bool visible)
{
    plate.transform.position = {layout->x + x * layout->scale, row.transform.position.y, layout->depth};
    pose_plate(plate, style, layout->scale);
    plate.alpha = visible ? u8(row.alpha) : 0;
    node_set_word3c(node_of(plate), (colour & ~0xFFu) | plate.alpha);
    show(player, plate, plate.alpha > 0);
}

static void move_rows(s32 player, f32 y, const PlateStyle& style)
{
    const Layout& at = layout;
    const f32 pitch = at.scale * at.spacing;
    bool all_arrived = true;
    for (s32 row = 0; row < row_count; ++row) {
        MenuRow& item = items[player][row];
        slide_plate(item, style, row == current_row(player) && !controls_chosen[player], snaps[player]);
        pose_plate(item, style, at.scale);
        Vec3& position = item.transform.position;
        position.x = at.x - at.scale * (item.model == message_model ? 0.0f : item.model == port_model ? 80.0f : 120.0f);
        position.z = at.depth;
        if (snaps[player]) position.y = y;
        else all_arrived &= hurry(position.y, y, row_speeds[player], at.scale);
        item.alpha = shown[player][row] ? row_alpha(position.y, at.top, at.bottom, pitch) : 0;
        node_set_word3c(node_of(item), (colour & ~0xFFu) | item.alpha);
        show(player, item, item.alpha > 0);
        if (shown[player][row]) y -= pitch;
    }
    if (all_arrived) row_speeds[player] = 0;
}

static void move_menu(s32 player)
{
    const Layout& at = layout;
    auto& own = items[player];
    const s32 chosen = current_row(player);
    const bool snap = snaps[player];
    s32 rows_above = 0;
    for (s32 row = 0; row < chosen; ++row) rows_above += shown[player][row] != 0;
    const f32 pitch = at.scale * at.spacing, nearness = at.cursor_depth / at.depth;
    const f32 y = chosen_row_height(rows_above, shown_counts[player], at.top, at.bottom, pitch);

    spin_cursor(own[Cursor], motion->spin, motion->threshold, motion->cursor_size * at.scale);
    Vec3& cursor = own[Cursor].transform.position;
    cursor.x = nearness * at.x - 165 * at.scale, cursor.z = at.cursor_depth;
    follow(cursor.y, nearness * y, cursor_speeds[player], at.scale, snap);

    PlateStyle style{motion->speed, motion->threshold, motion->out, row_at_rest, row_out};
    move_rows(player, y + pitch * f32(rows_above), style);
    own[PortPlate].slide = own[Port].slide;
    accompany(player, own[PortPlate], own[Port], 160, style, true);
    style.image_at_rest = controls_at_rest, style.image_out = controls_out;
    slide_plate(own[ControlsPlate], style, controls_chosen[player], snap);
    accompany(player, own[ControlsPlate], own[chosen], 120, style,
              steps[player] == Step::Menu && (chosen == Guest || is_file_row(chosen)));
    snaps[player] = 0;
}

void move_scene(s32 player)
{
    const Step step = steps[player];
    const bool has_menu = step == Step::Menu || (step == Step::Deleting && !delete_asking[player] && !delete_done[player]);
    for (s32 i = 0; i < item_count; ++i) {
        const bool is_furniture = i == Title || i >= (step == Step::Ready ? SecondButton : FirstButton);
        show(player, items[player][i], has_menu || (is_furniture && step != Step::Controls));
    }
    if (has_menu) move_menu(player);
}

void remove_scene()
{
    for (s32 player = 0; player < player_count; ++player) {
        for (MenuItem& item : items[player]) free_item(item);
        close_hud_group(std::exchange(boxes[player], nullptr));
    }
    close_options_menus();
    close_group(group);
    close_message_boxes();
    projection_angle = usual_projection_angle;
    view_count = 1;
    reset_projection();
    scene_reset();
}

}
