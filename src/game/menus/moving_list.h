// A column that may be longer than its room: it scrolls, and its rows fade beyond its ends. Rows can have a second plate.
#pragma once

#include "game/menus/words.h"

namespace game {

struct ListLayout {
    f32 scale, spacing, x, top, bottom, depth, cursor_depth;

    f32 pitch() const { return scale * spacing; }
    f32 height_of_chosen(s32 row, s32 rows) const { return chosen_row_height(row, rows, top, bottom, pitch()); }

    // Pixels as they are in a single view of the usual column.
    LabelPlace place_beside(const Vec3& point, s32 view, f32 pixels_to_the_right) const;
    LabelPlace begin_label(const Vec3& point, s32 view, f32 pixels_to_the_right) const;  // texts then lie just before the point
};

// One frame's movement. Rows are added from the top; their places to the side count from the column's, and grow with its scale.
class MovingList {
    const ListLayout& layout;
    const u32 colour;
    const u32 views;
    const bool snap;
    const f32 chosen_y;
    f32 next_y;
    bool rests = true;

    void move_cursor(MenuItem& cursor, f32 x, f32& speed) const;
    void show(MenuRow& plate, const PlateStyle& style, f32 x, f32 y, u8 alpha) const;

public:
    MovingList(const ListLayout& layout, u32 colour, bool snap, f32 chosen_y, s32 rows_above_chosen, u32 views = all_views);

    void add_row(MenuRow& row, const PlateStyle& style, f32 x, bool listed, f32& speed);  // only a listed one takes room
    void add_beside(MenuRow& plate, const MenuRow& row, const PlateStyle& style, f32 x, bool listed = true) const;
    void end_rows(f32& speed) const;

    // Beside the chosen row, where it spins.
    template <class Motion> void lead_cursor(MenuItem& cursor, f32 x, f32& speed, const Global<Motion>& motion) const
    {
        move_cursor(cursor, x, speed);
        spin_cursor(cursor, motion->spin, motion->threshold, motion->cursor_size * layout.scale);
    }
};

}
