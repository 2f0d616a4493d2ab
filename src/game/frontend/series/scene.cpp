/*
 * Builds the scene of the series' menu, moves its plates and handles the trophy of a finished
 * series. animate_series_scene needs a built scene, and either hands over to move_menu or hides
 * the plates, depending on shows_trophy, entering_code and asking. The trophy is a cup with a
 * gleam as its child, whose node numbers stay in trophy_nodes from create_trophy until
 * remove_trophy.
 */
#include "game/frontend/series/scene.h"

#include "game/core/clock.h"
#include "game/library/rotations.h"
#include "game/scene/models.h"

namespace game::frontend::series {

constexpr Global<f32> cursor_speed{0x803BA228}, row_speed{0x803BA22C};
constexpr Global<NodeTransform> trophy{0x803B9A50};

constexpr s32 no_node = -1;
constexpr f32 row_x = -100, value_x = 100, cursor_x = -140, trophy_speed = -90;
constexpr u32 gleam_flags = 0x2C0004 | node_is_skin | node_coloured | node_in_parents_place;

void create_trophy(u32 place)
{
    // From the fourth place on there is no model, and trophy_nodes is left as it was.
    if (place >= trophy_names.size()) return;
    const Node cup = node_alloc_short(find_model(trophy_names[place]), address_of(trophy), Node(), 0);
    const Node gleam =
        node_alloc_short(find_model(gleam_names[place]), address_of(initial_rotation).as<NodeTransform>(), cup, gleam_flags);
    trophy_nodes[0] = cup.number, trophy_nodes[1] = gleam.number;
    u16 image = 0;
    node_set_param(gleam, find_sprite_by_name(gleam_image, image, 0, resource_bank_count - 1), -1);
    gleam->_10 = trophy_look->gleam_scale;
    gleam->colour = gleam->skin_colour = gleam_colour;
    node_clear_flags(cup, ClearFlags::Node, all_views);
    trophy = NodeTransform{initial_rotation, {0, -13, 65}};
    views_reset_all();
}

// The step is scaled by the length of the frame, so the speed does not depend on the frame rate:
// with a spin of 1, a frame of 1/30 second turns by -3.
void turn_trophy() { mat3_rotate_y(clock_frame_seconds * trophy_speed * trophy_look->spin, trophy->rotation); }

// The gleam goes first, while it can still be taken from its parent.
void remove_trophy()
{
    // The exchange leaves -1 behind, so closing the screen after the trophy has gone does not free
    // its nodes twice.
    for (const s32 i : {1, 0})
        if (trophy_nodes[i] != no_node) node_free(Node(s16(std::exchange(trophy_nodes[i], no_node))));
}

GAME_ROUTINE(0x8039B560, void, build_series_scene)() { scene.build(fixture_places); }

static void move_menu()
{
    s32 above = 0;
    // Disabled rows do not count: with two enabled rows above the cursor, the list's top is
    // shifted by two pitches.
    for (s32 row = 0; row < cursor; ++row) above += series_item_enabled(row);
    // Reading the request also clears it, so the jump without sliding lasts for one frame.
    const bool snap = std::exchange(state->snaps, 0);
    MovingList list(layout, row_colour, snap, layout->top - f32(above) * layout->pitch(), above);
    for (s32 row = 0; row < row_count; ++row) {
        const bool chosen = row == cursor;
        const PlateStyle style{chosen ? motion->speed_out : motion->speed_back, motion->threshold, motion->out, row_images};
        slide_plate(items[row], style, chosen, snap);
        list.add_row(items[row], style, row_x, series_item_enabled(row), row_speed);
        if (row != Standings && row != NewSeries) continue;
        MenuRow& value = items[row == Standings ? RacePlate : KindPlate];
        // Taken over after slide_plate has moved the row, so that the plate beside it keeps the
        // same slide.
        value.slide = items[row].slide;
        list.add_beside(value, items[row], style, value_x);
    }
    list.end_rows(row_speed);
    list.lead_cursor(scene[CursorItem], cursor_x, cursor_speed, motion);
}

GAME_ROUTINE(0x8039A4D4, void, animate_series_scene)()
{
    if (!state->is_built) return;
    const bool has_menu = !shows_trophy && !entering_code && !asking;
    show_item(scene[CursorItem], has_menu);
    show_item(scene[FirstWordItem], has_menu);
    show_item(scene[SecondWordItem], !shows_trophy);
    if (has_menu) return move_menu();
    // This covers the rows and the two plates beside them, but not the fixtures. Whatever brings
    // the menu back sets state->snaps.
    for (s32 i = 0; i < FirstFixture; ++i) {
        items[i].alpha = 0;
        show_item(items[i], false);
    }
}

}
