#include "game/frontend/car_setup/drum.h"

#include "game/frontend/car_setup/options.h"

namespace game::frontend::car_setup {

constexpr Global<f32[4]> cursor_speeds{0x803BA200}, row_speeds{0x803BA210};

constexpr f32 cursor_aside = -170, value_aside = 120, out_of_sight = 2000;

void lay_out_drums()
{
    const DrumSize& size = drum_sizes[view_count > 1];
    drum = ViewColumn{1, {size.scale, 40, 0, size.top, size.bottom, 15, 11.25}};
}

GAME_ROUTINE(0x8039FF04, void, build_option_drum_items)(s32 player)
{
    auto& own = items[player];
    create_items_in_view(own, {model_names, 0b111, item_colour}, player);
    if (view_count == 1) title_nearness = 1;
    place_fixtures(&own[Title], fixture_images, hints->places(), title_level());
    if (race_mode == RaceMode::Ghost) show_item(own[Title], true);

    Vec3& title = own[Title].transform.position;
    title = {0, title.y / title_nearness, title.z / title_nearness};
    for (const s32 back : {FirstHint + 2, FirstHint + 3}) own[back].transform.position.z /= title_nearness;
    has_drum[player] = drum_snaps[player] = 1;
    views_reset_all();
}

static void add_option(MovingList& list, s32 player, Option option, bool snap)
{
    const DrumMotion& motion = drum_motion;
    const bool chosen = option == chosen_option(player);
    const PlateStyle style{chosen ? motion.speed_out : motion.speed_back, motion.threshold, motion.out, row_images};
    MenuRow &name = items[player][option], &value = items[player][FirstValue + s32(option)];
    slide_plate(name, style, chosen, snap);
    value.slide = name.slide;
    list.add_row(name, style, -value_aside, is_option_available(option, player), row_speeds[player]);
    list.add_beside(value, name, style, value_aside);
    if (is_ready[player])
        for (const MenuRow* plate : {&name, &value}) show_item(*plate, false);
}

GAME_ROUTINE(0x8039D6A4, void, update_option_drum)(s32 player)
{
    if (!has_drum[player]) return;
    auto& own = items[player];
    const bool snap = std::exchange(drum_snaps[player], 0);
    MovingList list = drum->move(player, row_colour, cursors[player], option_counts[player], snap);
    list.lead_cursor(own[Cursor], cursor_aside, cursor_speeds[player], drum_motion);
    if (is_ready[player]) own[Cursor].transform.position.z = out_of_sight;
    for (s32 option = 0; option < option_count; ++option) add_option(list, player, Option(option), snap);
    list.end_rows(row_speeds[player]);
    for (s32 i = 0; i < 4; ++i) show_in_view(own[FirstHint + i], player, i < 2 ? !is_ready[player] : !all_are_ready);
}

void remove_drum(s32 player)
{
    for (MenuItem& item : items[player]) free_item(item);
    has_drum[player] = 0;
}

}
