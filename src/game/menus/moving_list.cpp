/*
 * Lays out a scrolling column for one frame. The constructor works out where the topmost row
 * belongs, each add_row moves a row towards its place and steps one pitch down, and end_rows must
 * follow the last row. The speed belongs to the caller and carries over between frames.
 */
#include "game/menus/moving_list.h"

#include "game/core/race_rules.h"
#include "game/text/text_style.h"

namespace game {

constexpr f32 usual_depth = 300, label_lead = 10;

LabelPlace ListLayout::place_beside(const Vec3& point, s32 view, f32 pixels_to_the_right) const
{
    // Offsets shrink with distance: at depth 600 they are half those at 300, and with several
    // views they are halved again.
    return label_place(point, view, scale * (view_count > 1 ? 0.5f : 1) * pixels_to_the_right * usual_depth / depth);
}

LabelPlace ListLayout::begin_label(const Vec3& point, s32 view, f32 pixels_to_the_right) const
{
    draw2d_set_depth_from_distance(point.z - label_lead);
    return place_beside(point, view, pixels_to_the_right);
}

// Heights grow upwards. With two rows above the chosen one, a pitch of 30 and chosen_y 0, the rows
// go to 60, 30 and 0.
MovingList::MovingList(const ListLayout& layout, u32 colour, bool snap, f32 chosen_y, s32 rows_above_chosen, u32 views)
    : layout(layout),
      colour(colour),
      views(views),
      snap(snap),
      chosen_y(chosen_y),
      next_y(chosen_y + f32(rows_above_chosen) * layout.pitch())
{}

void MovingList::show(MenuRow& plate, const PlateStyle& style, f32 x, f32 y, u8 alpha) const
{
    plate.transform.position = {layout.x + x * layout.scale, y, layout.depth};
    plate.alpha = alpha;
    pose_plate(plate, style, layout.scale);
    // The low byte of the colour is replaced by the alpha.
    node_set_word3c(node_of(plate), (colour & ~0xFFu) | alpha);
    show_item(plate, alpha > 0, views);
}

void MovingList::add_row(MenuRow& row, const PlateStyle& style, f32 x, bool listed, f32& speed)
{
    f32 y = snap ? next_y : row.transform.position.y;
    if (y != next_y) rests &= hurry(y, next_y, speed, layout.scale);
    show(row, style, x, y, listed ? row_alpha(y, layout.top, layout.bottom, layout.pitch()) : 0);
    if (listed) next_y -= layout.pitch();
}

void MovingList::add_beside(MenuRow& plate, const MenuRow& row, const PlateStyle& style, f32 x, bool listed) const
{
    show(plate, style, x, row.transform.position.y, listed ? u8(row.alpha) : 0);
}

void MovingList::end_rows(f32& speed) const
{
    // The speed is cleared only if no row is still on its way.
    if (rests) speed = 0;
}

void MovingList::move_cursor(MenuItem& cursor, f32 x, f32& speed) const
{
    // The cursor lies at another depth, so its position is scaled by the ratio of the depths to
    // line up with the column on screen.
    const f32 nearness = layout.cursor_depth / layout.depth;
    Vec3& position = cursor.transform.position;
    position.x = nearness * layout.x + x * layout.scale, position.z = layout.cursor_depth;
    follow(position.y, nearness * chosen_y, speed, layout.scale, snap);
}

}
