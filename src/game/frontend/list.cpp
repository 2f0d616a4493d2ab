#include "game/frontend/list.h"

#include "game/frontend/screens.h"
#include "game/text/font.h"
#include "game/text/text_layer.h"
#include "game/text/text_style.h"

namespace game::frontend {

MovingList::MovingList(const ListLayout& layout, u32 colour, bool snap, f32 chosen_y, s32 rows_above_chosen)
    : layout(layout), colour(colour), snap(snap), chosen_y(chosen_y), next_y(chosen_y + f32(rows_above_chosen) * layout.pitch())
{}

void MovingList::show(MenuRow& plate, const PlateStyle& style, f32 x, f32 y, u8 alpha) const
{
    plate.transform.position = {layout.x + x * layout.scale, y, layout.depth};
    plate.alpha = alpha;
    pose_plate(plate, style, layout.scale);
    node_set_word3c(node_of(plate), (colour & ~0xFFu) | alpha);
    show_item(plate, alpha > 0);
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
    if (rests) speed = 0;
}

void MovingList::lead_cursor(MenuItem& cursor, f32 x, f32& speed) const
{
    const f32 nearness = layout.cursor_depth / layout.depth;
    Vec3& position = cursor.transform.position;
    position.x = nearness * layout.x + x * layout.scale, position.z = layout.cursor_depth;
    follow(position.y, nearness * chosen_y, speed, layout.scale, snap);
}

void place_fixtures(Ptr<MenuRow> fixtures, const FixtureImages& images, const FixturePlaces& at)
{
    place_title(fixtures[TitlePlate], images.title, at.tilt);
    set_item_image(fixtures[CursorItem], images.cursor);
    place_button_hint(fixtures[FirstButtonItem], fixtures[FirstWordItem], images.first_button, at.tilt, at.first_button_x,
                      at.first_word_x, at.first_y);
    rotate_matrix_z(at.first_word_turn, fixtures[FirstWordItem].transform.rotation);
    place_button_hint(fixtures[SecondButtonItem], fixtures[SecondWordItem], images.second_button, at.tilt, at.second_button_x,
                      at.second_word_x, at.second_y);
}

bool begin_words(const MenuRow& plate, const SlideBounds& bounds)
{
    if (plate.alpha == 0 || lies_between(plate.slide, bounds.gone_lower, bounds.gone_upper)) return false;
    set_2d_alpha(f32(plate.alpha));
    reset_pulse_colours();
    set_text_color(plate.slide < bounds.pulsing ? normal_colour : pulsing_colour);
    return true;
}

LabelPlace words_place(const MenuItem& plate, f32 pixels_to_the_left)
{
    const auto [x, y] = label_place(plate.transform.position);
    return {truncate(f32(x) - pixels_to_the_left), y};
}

void draw_title(const MenuItem& plate, Text title)
{
    set_text_alignment(AlignH::Left, AlignV::Middle);
    select_font_locked(title_font);
    set_text_color(normal_colour);
    const auto [x, y] = label_place(plate.transform.position);
    draw_centred(x, y, title);
}

}
