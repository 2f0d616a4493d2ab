#include "game/frontend/records/scene.h"

#include <algorithm>

namespace game::frontend::records {

constexpr Global<s32> scene_is_built{0x803BA7D0};
constexpr Global<f32> cursor_speed{0x803BA7D8}, row_speed{0x803BA7DC};

constexpr f32 cursor_x = -165, source_x = -120, port_x = -80, port_value_x = 160, erase_x = 120;
constexpr f32 page_x = -140, page_value_x = 100;

extern Routine<void()> records_draw_source_list;

void build_scene()
{
    for (MenuItem& item : items)
        create_item(item, model_names, item.model <= 2 || (item.model >= 7 && item.model <= 11), colour);
    place_fixtures(address_of(items[FirstFixture]), fixture_images, hints->places());
    scene_is_built = snap = 1;
    views_reset_all();
}

void remove_scene()
{
    for (MenuItem& item : items) free_item(item);
    scene_is_built = 0;
}

static void end_list(const MovingList& list, const Motion& motion)
{
    list.end_rows(row_speed);
    MenuItem& cursor = items[s32(FirstFixture) + CursorItem];
    list.lead_cursor(cursor, cursor_x, cursor_speed);
    spin_cursor(cursor, motion.spin, motion.threshold, motion.cursor_size * layout->scale);
}

GAME_ROUTINE(0x803915E8, void, records_draw_source_list)()
{
    const auto shown_above = [](s32 row) { return row - s32(std::count(source_shown.begin(), source_shown.begin() + row, 0)); };
    const s32 above = shown_above(source_cursor);
    MovingList list(layout, source_colour, snap != 0, layout->height_of_chosen(above, shown_above(source_rows)), above);
    const Motion& motion = source_motion;
    PlateStyle style{motion.speed, motion.threshold, motion.out, source_at_rest, source_out};
    for (s32 row = 0; row < source_rows; ++row) {
        MenuRow& plate = items[row];
        slide_plate(plate, style, row == source_cursor && !erasing, snap != 0);
        const f32 x = plate.model == message_model ? 0 : plate.model == port_model ? port_x : source_x;
        list.add_row(plate, style, x, source_shown[row], row_speed);
    }
    items[PortPlate].slide = items[Port].slide;
    list.add_beside(items[PortPlate], items[Port], style, port_value_x);

    style.image_at_rest = erase_at_rest, style.image_out = erase_out;
    const bool on_file = is_file_row(source_cursor);
    slide_plate(items[ErasePlate], style, erasing != 0, snap || !on_file);
    list.add_beside(items[ErasePlate], items[source_cursor], style, erase_x, on_file);
    end_list(list, motion);
}

static void move_page_rows()
{
    MovingList list(layout, page_colour, snap != 0, layout->height_of_chosen(page_cursor, page_rows), page_cursor);
    const Motion& motion = page_motion;
    const PlateStyle style{motion.speed, motion.threshold, motion.out, page_at_rest, page_out};
    for (s32 row = 0; row < page_rows; ++row) {
        MenuRow &plate = items[FirstPageRow + row], &value = items[FirstPageValue + row];
        slide_plate(plate, style, row == page_cursor, snap != 0);
        list.add_row(plate, style, page_x, true, row_speed);
        value.slide = plate.slide;
        list.add_beside(value, plate, style, page_value_x);
    }
    end_list(list, motion);
}

GAME_ROUTINE(0x803923B0, void, records_draw)()
{
    if (!scene_is_built) return;
    const bool has_list = !asking && !erased;
    for (s32 i = 0; i < FirstFixture; ++i) show_item(items[i], false);
    for (const Fixture fixture : {CursorItem, FirstWordItem}) show_item(items[s32(FirstFixture) + fixture], has_list);
    if (step == Step::Pages) move_page_rows();
    else if (has_list) records_draw_source_list();
    snap = 0;
}

}
