#include "game/menus/settings/settings_page.h"

#include "game/menus/backdrop.h"
#include "game/menus/pause_box.h"
#include "game/text/composed.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

namespace game {

constexpr s32 list_gap = 5;

void SettingsPage::create_items() const
{
    create_view_overlays();
    for (s32 i = 0; i < item_count(); ++i) create_item(items[i], models);
    set_item_image(cursor(), cursor_image);
    set_item_image(button(), button_image);
    place_item(button(), {hints->button_x, hints->y, hint_depth}, hints->tilt, hint_button_scale);
    place_item(word(), {hints->word_x, hints->y, hint_depth}, hints->tilt);
    place_item(title(), {0, 115, title_depth}, hints->tilt);
    state->is_built = state->snaps = 1;
    views_reset_all();
}

void SettingsPage::free_items() const
{
    for (s32 i = 0; i < item_count(); ++i) free_item(items[i]);
    state->is_built = 0;
}

void SettingsPage::move_column(s32 chosen, const ColumnMotion& motion, f32& cursor_speed, f32 scale, bool (*is_shown)(s32),
                               bool (*has_value)(s32)) const
{
    if (!state->is_built) return;
    const PlateStyle style{motion.speed, motion.threshold, motion.out, row_images};
    f32 level = column_top, chosen_level = level;
    for (s32 row = 0; row < rows; ++row) {
        MenuRow &plate = items[row], &second = value(row);
        if (row == chosen) chosen_level = level;
        slide_plate(plate, style, row == chosen, state->snaps != 0);
        f32 y = state->snaps ? level : plate.transform.position.y;
        approach(y, level, least_menu_speed);
        plate.transform.position = {column_x, y, column_depth};
        second.transform.position = {column_value_x, y, column_depth};
        second.slide = plate.slide;
        pose_plate(plate, style, 1);
        pose_plate(second, style, 1);
        show_item(plate, is_shown(row));
        show_item(second, is_shown(row) && has_value(row));
        if (is_shown(row)) level -= column_pitch;
    }
    Vec3& place = cursor().transform.position;
    place = {column_cursor_x, place.y, column_cursor_depth};
    follow(place.y, chosen_level * column_cursor_depth / column_depth, cursor_speed, scale, state->snaps != 0);
    spin_cursor(cursor(), motion.spin, motion.threshold, column_cursor_size);
    state->snaps = 0;
}

void SettingsPage::draw_column_title() const
{
    draw_title(title(), text_bank_strings[title_text]);
    select_font_locked(plain_font);
}

void SettingsPage::draw_column_row(s32 row, const TurnBounds& bounds, Text label, Text value_text) const
{
    if (!begin_words(items[row], bounds)) return;
    const LabelPlace first = label_place(items[row].transform.position), second = label_place(value(row).transform.position);
    draw_text(first.x - 55, first.y, label);
    if (value_text) draw_text(second.x - 35, second.y, value_text);
}

static Text title_in(const Formatted& room, const SettingsPage& page, Text format)
{
    if (!page.head->controller_missing) return text_bank_strings[page.title_text];
    return room.write(format, race_menu_player + 1, text_bank_strings[missing_controller_text]);
}

void SettingsPage::fit_title_panel() const { fit_page_title(head->panel, title_in(Formatted(), *this, panel_title_format)); }

static bool lacks_controller() { return controllers[race_menu_player].connected == 0; }

void SettingsPage::open_title_panel() const
{
    head->controller_missing = lacks_controller();
    fit_title_panel();
}

void SettingsPage::watch_controller() const
{
    if (state_flags & race_stages && lacks_controller() != bool(head->controller_missing)) open_title_panel();
}

void SettingsPage::draw_list_title() const
{
    set_text_depth(0);
    draw_page_title(state_flags & race_stages ? title_in(Formatted(), *this, title_format) : text_bank_strings[title_text]);
}

Input page_input()
{
    if (in_front_end()) return {menu_input_pressed, menu_input_held, menu_input_repeat, {}};
    const s32 port = race_menu_player;
    return {frame_pressed[port], frame_held[port], frame_repeated[port], {}};
}

s32 list_top()
{
    select_font_locked(title_font);
    return 2 * get_line_height() + 10;
}

void fit_list_box(ListBox& box, s32 label_width, s32 value_width, s32 rows)
{
    box.width = label_width + 2 * list_gap + value_width;
    box.height = rows * get_line_height();
    box.left = screen_middle - box.width / 2;
    box.split = box.left + label_width + list_gap;
}

void open_list_panel(const ListBox& box)
{
    const s32 top = list_top();
    open_panel(box.left - 8, top - 4, box.left + box.width + 8, top + box.height + 4);
}

void draw_list_row(const ListBox& box, s32 y, bool chosen, Text label, Text value)
{
    set_text_color(choice_colour(chosen));
    draw_text(box.split - list_gap - measure_text_width(label, whole_text), y, label);
    if (value) draw_text(box.split + list_gap, y, value);
}

void leave_page()
{
    if (in_front_end()) request_game_state(front_end_aborted ? state_start_screen : state_main_menu);
    else set_menu_box_kind(MenuBox::Pause);
}

}
