#include "game/menus/settings/general_settings.h"

#include "game/core/settings.h"
#include "game/menus/backdrop.h"
#include "game/menus/menu_sounds.h"
#include "game/menus/settings/settings_screens.h"
#include "game/race/rules.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_layer.h"
#include "game/text/text_style.h"

#include <algorithm>

namespace game::settings_screen {

namespace {

struct Row {
    Setting setting;
    s32 label;
};

}

constexpr Global<u8> is_open{0x80116D94};
constexpr Global<ElementGroup> elements{0x80116D98};
constexpr Global<s32> phase{0x80116DA0};
constexpr Global<s16> chosen_row{0x80116D9C}, offered_rows{0x80149D9C}, visible_rows{0x80149B84}, first_row{0x80149DA2};
constexpr Global<f32> cursor_speed{0x8015273C}, row_speed{0x80152740};

constexpr Row rows[row_count]{
    {Setting::Language, 25}, {Setting::CarMarkers, 13}, {Setting::Map, 15},   {Setting::Radar, 16},
    {Setting::Clock, 17},    {Setting::TimeLeft, 18},   {Setting::Gauge, 19}, {Setting::Speed, 20},
    {Setting::Odometer, 21}, {Setting::Standing, 22},   {Setting::Gear, 23},  {Setting::Kilometres, 24},
    {Setting::WrongWay, 26}, {Setting::ViewIcons, 14},
};
constexpr f32 column_bottom = -120, cursor_top = 75, cursor_way = 165, value_depth = 310, row_text_depth = 32384;
constexpr s32 list_bottom = 210;

extern Routine<void()> open_settings_screen, close_settings_screen, draw_settings_screen_title, animate_settings_screen_models,
    draw_settings_list_3d;

static bool is_offered(s32 row) { return offered[row]; }
static s32 offered_before(s32 row) { return s32(std::count_if(offered.begin(), offered.begin() + row, std::identity())); }

GAME_ROUTINE(0x800DA174, void, draw_settings_screen_title)() { page.fit_title_panel(); }

GAME_ROUTINE(0x800DABDC, void, open_settings_screen)()
{
    select_font_locked(title_font);
    const s32 title_height = get_line_height();
    select_font_locked(plain_font);
    const s32 line = get_line_height();
    offered_rows = offered_before(row_count);
    visible_rows = std::min<s32>(offered_rows, (list_bottom - 2 * title_height - line) / line);
    first_row = chosen_row = is_offered(0) ? 0 : next_choice(0, 1, row_count, is_offered);
    phase = 0;
    if (in_front_end()) {
        page.create_items();
        set_item_image(page.title(), title_image);
    } else {
        page.open_title_panel();
        open_list_panel({.left = 48, .width = 224, .height = visible_rows * line, .split = 0});
    }
    open_group(elements, in_front_end() ? column_element : list_element);
    reset_player_inputs();
    is_open = 1;
}

GAME_ROUTINE(0x800DA0BC, void, close_settings_screen)()
{
    if (!in_front_end()) {
        close_text_panels(0);
        head->panel = nullptr;
    }
    close_group(elements);
    close_message_boxes();
    page.free_items();
    is_open = 0;
}

// Whether it has arrived.
static bool move_row(s32 row, f32 level)
{
    const PlateStyle style{motion->speed, motion->threshold, motion->out, page.row_images};
    MenuRow &plate = items[row], &second = page.value(row);
    slide_plate(plate, style, row == chosen_row, state->snaps != 0);
    second.slide = plate.slide;
    f32 y = state->snaps ? level : plate.transform.position.y;
    const bool arrived = hurry(y, level, row_speed, 1);
    plate.transform.position = {column_x, y, column_depth};
    second.transform.position = {column_value_x, y * value_depth / column_depth, value_depth};
    const u8 alpha = is_offered(row) ? row_alpha(y, column_top, column_bottom, column_pitch) : 0;
    for (MenuRow* item : {&plate, &second}) {
        pose_plate(*item, style, 1);
        item->alpha = alpha;
        node_set_word3c(node_of(*item), (row_colour & ~0xFFu) | alpha);
        show_item(*item, alpha != 0);
    }
    return arrived;
}

GAME_ROUTINE(0x800DA2C0, void, animate_settings_screen_models)()
{
    if (!state->is_built) return;
    const f32 above = f32(offered_before(chosen_row));
    const f32 height = cursor_top - above * cursor_way / f32(std::max(offered_rows - 1, 1));
    Vec3& place = page.cursor().transform.position;
    place = {column_cursor_x, place.y, column_cursor_depth};
    follow(place.y, height, cursor_speed, 1, state->snaps != 0);
    spin_cursor(page.cursor(), motion->spin, motion->threshold, column_cursor_size);

    f32 level = f32(truncate(motion->rows_per_cursor * height + column_pitch * above));
    bool settled = true;
    for (s32 row = 0; row < row_count; ++row) {
        settled &= move_row(row, level);
        if (is_offered(row)) level -= column_pitch;
    }
    if (settled) row_speed = 0;
    state->snaps = 0;
}

static void change_value(s32 step)
{
    const Setting which = rows[chosen_row].setting;
    if (which == Setting::Language) {
        change_setting(Setting::LanguageChosen, 1);
        change_setting(which, (u16(text_bank_request) + language_count + step) % language_count);
    } else change_setting(which, which == Setting::CarMarkers ? setting(which) == 0 : setting(which) ^ 1);
    if (!in_front_end()) setup_players();
}

static void follow_buttons(const Input& input)
{
    if (input.pressed & (button_start | button_b)) {
        play_menu_adjust_sound(input.pressed);
        phase = page_closes;
    } else if (input.repeated & (button_up | button_down)) {
        play_menu_move_sound(input.repeated);
        chosen_row = next_choice(chosen_row, vertical_step(input.repeated), row_count, is_offered);
    }
    first_row = std::max(std::min(chosen_row - visible_rows / 2, row_count - visible_rows), 0);
    if (input.pressed & (button_left | button_right)) {
        play_menu_confirm_sound(input.pressed);
        change_value(sideways_step(input.pressed));
    }
}

GAME_ROUTINE(0x8010A7A4, void, draw_settings_row, a0, s1, s2, s3, s4)(s32 row, s16 x, s16 y, Text label, Text value)
{
    if (state->is_built) reset_pulse_colours();
    const bool chosen = state->is_built ? items[row].slide >= labels->pulsing_from : row == chosen_row;
    set_text_color(choice_colour(chosen));
    draw_text(x - 105, y, label);
    draw_text(x + 40, y, value);
}

// A pak can hold any number, which must not lead beyond the tables.
static void draw_row(s32 row, s32 x, s32 y)
{
    const Text value = row == language_row ? Text(language_names[u16(text_bank_request) % language_count])
                                           : grouped_text(switch_texts, setting(rows[row].setting) != 0);
    draw_settings_row(row, x, y, text_bank_strings[rows[row].label], value);
}

GAME_ROUTINE(0x8010A8D0, void, draw_settings_list_3d)()
{
    set_text_depth(0);
    set_text_depth(labels->title_depth);
    page.draw_column_title();
    for (s32 row = 0; row < row_count; ++row) {
        const MenuRow& plate = items[row];
        if (plate.alpha == 0 || lies_between(plate.slide, labels->hidden_above, labels->hidden_below)) continue;
        set_2d_alpha(f32(u8(plate.alpha)));
        set_text_depth(row_text_depth);
        const auto [x, y] = label_place(plate.transform.position);
        draw_row(row, x + 50, y);
    }
    views_reset_all();
    end_labels();
}

GAME_ROUTINE(0x8010AEAC, HudResult, draw_settings_list)(HudElement&)
{
    if (state->is_built) {
        draw_settings_list_3d();
        return HudResult::Keep;
    }
    page.draw_list_title();
    const s32 top = list_top();
    select_font_locked(plain_font);
    for (s32 row = first_row, shown = 0; row < row_count && shown < visible_rows; ++row)
        if (is_offered(row)) draw_row(row, 160, top + shown++ * get_line_height());
    end_labels();
    return HudResult::Keep;
}

}

namespace game {

GAME_ROUTINE(0x800DB1E0, void, run_settings_screen)()
{
    using namespace settings_screen;
    const Input input = page_input();
    if (!is_open) open_settings_screen();
    follow_buttons(input);
    animate_settings_screen_models();
    page.watch_controller();
    if (!front_end_aborted && phase != page_closes) return;
    close_settings_screen();
    leave_page();
}

}
