/*
 * Places the plates of the current step on each draw and hides the rest. records_draw first hides
 * the plates, then passes either the rows of the source or those of the pages to a MovingList,
 * with plates that belong to a row set beside it. end_list finishes the rows and leads the cursor
 * to the chosen one.
 */
#include "game/frontend/records/scene.h"

#include <algorithm>

namespace game::frontend::records {

constexpr Global<f32> cursor_speed{0x803BA7D8}, row_speed{0x803BA7DC};

constexpr f32 cursor_x = -165, source_x = -120, port_x = -80, port_value_x = 160, erase_x = 120;
constexpr f32 page_x = -140, page_value_x = 100;

extern Routine<void()> records_draw_source_list;

static void end_list(const MovingList& list, const Global<Motion>& motion)
{
    list.end_rows(row_speed);
    list.lead_cursor(scene[CursorItem], cursor_x, cursor_speed, motion);
}

GAME_ROUTINE(0x803915E8, void, records_draw_source_list)()
{
    // Counts the shown rows before a row, so hidden ones take up no height: if just row 2 is
    // hidden, row 5 has four above it. Given source_rows, it counts all that are shown.
    const auto shown_above = [](s32 row) { return row - s32(std::count(source_shown.begin(), source_shown.begin() + row, 0)); };
    const s32 above = shown_above(source_cursor);
    MovingList list(layout, source_colour, state->snaps != 0, layout->height_of_chosen(above, shown_above(source_rows)), above);
    PlateStyle style{source_motion->speed, source_motion->threshold, source_motion->out, source_images};
    for (s32 row = 0; row < source_rows; ++row) {
        MenuRow& plate = items[row];
        // While the erase plate is armed it is the chosen one, and the row under the cursor no
        // longer is.
        slide_plate(plate, style, row == source_cursor && !erasing, state->snaps != 0);
        const f32 x = plate.model == message_model ? 0 : plate.model == port_model ? port_x : source_x;
        list.add_row(plate, style, x, source_shown[row], row_speed);
    }
    // The port's value copies the slide of its row, already updated in the loop, so that the two
    // move together.
    items[PortPlate].slide = items[Port].slide;
    list.add_beside(items[PortPlate], items[Port], style, port_value_x);

    style.images = erase_images;
    const bool on_file = is_file_row(source_cursor);
    slide_plate(items[ErasePlate], style, erasing != 0, state->snaps || !on_file);
    list.add_beside(items[ErasePlate], items[source_cursor], style, erase_x, on_file);
    end_list(list, source_motion);
}

static void move_page_rows()
{
    MovingList list(layout, page_colour, state->snaps != 0, layout->height_of_chosen(page_cursor, page_rows), page_cursor);
    const PlateStyle style{page_motion->speed, page_motion->threshold, page_motion->out, page_images};
    for (s32 row = 0; row < page_rows; ++row) {
        MenuRow &plate = items[FirstPageRow + row], &value = items[FirstPageValue + row];
        slide_plate(plate, style, row == page_cursor, state->snaps != 0);
        list.add_row(plate, style, page_x, true, row_speed);
        value.slide = plate.slide;
        list.add_beside(value, plate, style, page_value_x);
    }
    end_list(list, page_motion);
}

GAME_ROUTINE(0x803923B0, void, records_draw)()
{
    // run draws even in a frame in which it has just left the screen.
    if (!state->is_built) return;
    const bool has_list = !asking && !erased;
    for (s32 i = 0; i < FirstFixture; ++i) show_item(items[i], false);
    for (const Fixture fixture : {CursorItem, FirstWordItem}) show_item(scene[fixture], has_list);
    if (step == Step::Pages) move_page_rows();
    else if (has_list) records_draw_source_list();
    // Cleared last, so a request to snap holds for one whole draw.
    state->snaps = 0;
}

}
