#include "game/frontend/profiles/scene.h"

#include "game/core/race_rules.h"
#include "game/menus/backdrop.h"
#include "game/menus/controls/screen.h"
#include "game/scene/viewports.h"

namespace game::frontend::profiles {

constexpr Global<ElementGroup> group{0x803B5ED8};
constexpr Global<f32[4]> cursor_speeds{0x803BA8A0}, row_speeds{0x803BA8F8};
constexpr Global<s32[4]> scene_is_built{0x803BA868};

constexpr u32 plate_models = 0b11'1000'0111;

extern Routine<void(s32 player)> profile_screen_build_player;

void hide_box(s32 player) { hide_panel(boxes[player]); }

GAME_ROUTINE(0x80397AD8, void, profile_screen_build_player, stack)(s32 player)
{
    create_items_in_view(items[player], {model_names, plate_models, colour}, player);
    place_fixtures(&items[player][Title], fixture_images, hints->places(), title_level());
    scene_is_built[player] = snaps[player] = 1;
}

void build_scene()
{
    view_count = player_count == 3 ? 4 : player_count;
    for (s32 player = 0; player < player_count; ++player) profile_screen_build_player(player);
    views_reset_all();
    const f32 scale = view_count == 1 ? 1.0f : f32(view_count == 2 ? scale_of_two : scale_of_four);
    layout = ViewColumn{1, {scale, 40, 0, view_count == 1 ? 100.0f : 69.0f, -120, 300, 225}};
    setup_menu_viewports(view_count);
    create_view_overlays();
    for (s32 player = 0; player < player_count; ++player) boxes[player] = open_hidden_panel();
    open_group(group, panel);
}

static void move_menu(s32 player)
{
    auto& own = items[player];
    const s32 chosen = current_row(player);
    const bool snap = std::exchange(snaps[player], 0);
    s32 rows_above = 0;
    for (s32 row = 0; row < chosen; ++row) rows_above += shown[player][row] != 0;
    MovingList list = layout->move(player, colour, rows_above, shown_counts[player], snap);
    list.lead_cursor(own[Cursor], -165, cursor_speeds[player], motion);

    PlateStyle style{motion->speed, motion->threshold, motion->out, row_images};
    for (s32 row = 0; row < row_count; ++row) {
        const f32 aside = own[row].model == message_model ? 0.0f : own[row].model == port_model ? -80.0f : -120.0f;
        slide_plate(own[row], style, row == chosen && !controls_chosen[player], snap);
        list.add_row(own[row], style, aside, shown[player][row], row_speeds[player]);
    }
    list.end_rows(row_speeds[player]);
    own[PortPlate].slide = own[Port].slide;
    list.add_beside(own[PortPlate], own[Port], style, 160);
    style.images = controls_images;
    slide_plate(own[ControlsPlate], style, controls_chosen[player], snap);
    list.add_beside(own[ControlsPlate], own[chosen], style, 120,
                    steps[player] == Step::Menu && (chosen == Guest || is_file_row(chosen)));
}

GAME_ROUTINE(0x80394DD8, void, profile_screen_draw_player, stack)(s32 player)
{
    if (!scene_is_built[player]) return;
    const Step step = steps[player];
    const bool has_menu = step == Step::Menu || (step == Step::Deleting && !delete_asking[player] && !delete_done[player]);
    for (s32 i = 0; i < item_count; ++i) {
        const bool is_furniture = i == Title || i >= (step == Step::Ready ? SecondButton : FirstButton);
        show_in_view(items[player][i], player, has_menu || (is_furniture && step != Step::Controls));
    }
    if (has_menu) move_menu(player);
}

void remove_scene()
{
    for (s32 player = 0; player < player_count; ++player) {
        for (MenuItem& item : items[player]) free_item(item);
        scene_is_built[player] = 0;
        close_panel(boxes[player]);
    }
    close_controls_screen();
    close_group(group);
    close_message_boxes();
    return_to_one_view();
}

}
