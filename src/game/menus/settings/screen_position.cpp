#include "game/menus/settings/screen_position.h"

#include "game/core/clock.h"
#include "game/core/devices/screen.h"
#include "game/core/display_list.h"
#include "game/core/settings.h"
#include "game/menus/backdrop.h"
#include "game/menus/menu_sounds.h"
#include "game/menus/settings/settings_screens.h"
#include "game/saves/profiles/profile_settings.h"
#include "game/text/composed.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

#include <algorithm>

namespace game::position_screen {

constexpr Global<u8> is_open{0x8011AD30}, panels_opened{0x8011AD38};
constexpr Global<ElementGroup> elements{0x8011AD34};
constexpr Global<s32> phase{0x8011AD3C}, chosen_row{0x8011AD44}, choice{0x8011AD48};
constexpr Global<s32[2]> offsets{0x8011AD4C};  // by row
constexpr Global<u8> waits{0x8011AD54}, asks{0x8011AD58}, answer{0x8011AD5C};
constexpr Global<Ptr<TextPanel>[2]> note_panels{0x8011AD60};
constexpr Global<ListBox> list_box{0x8011AD70};
constexpr Global<s16> first_note_height{0x8011AD80}, second_note_height{0x8011AD84};
constexpr Global<s16> first_note_width{0x80156988}, second_note_width{0x801569B0};
constexpr Global<f32> cursor_speed{0x80152678};

constexpr s32 choice_texts = 42, first_note_text = 217;
constexpr s32 note_width = 160, note_x = 160, note_y = 55;

extern Routine<void()> layout_menu_panel, screen_position_menu_build, update_options_overlay, draw_options_overlay_3d;

static bool is_offered(s32 row) { return offered[row] != 0; }

GAME_ROUTINE(0x800B8650, void, layout_menu_panel)()
{
    select_font_locked(plain_font);
    const auto width_of = [](Text text) { return measure_text_width(text, whole_text); };
    s32 labels = 0, values = 0, count = 0;
    for (s32 row = 0; row < row_count; ++row) {
        if (!is_offered(row)) continue;
        ++count;
        labels = std::max(labels, width_of(grouped_text(row_texts, row)));
        if (row == Choice)
            values = std::max(values,
                              width_of(Formatted(choice_format, grouped_text(choice_texts, 0), grouped_text(choice_texts, 1))));
        else if (width_of(widest_offset_tested) > values) values = width_of(widest_offset);
    }
    fit_list_box(list_box, labels, values, count);
}

GAME_ROUTINE(0x800B8820, void, screen_position_menu_build)()
{
    layout_menu_panel();
    if (in_front_end()) {
        page.create_items();
        set_item_image(page.word(), word_image);  // As the game does: the other screens give it to the title.
    }
    open_group(elements, in_front_end() ? column_elements : list_elements);
    offsets[Vertical] = setting(Setting::ScreenY);
    offsets[Horizontal] = setting(Setting::ScreenX);
    reset_player_inputs();
    if (!is_offered(chosen_row)) chosen_row = next_choice(chosen_row, 1, row_count, is_offered);
    phase = waits = asks = answer = 0;
    is_open = 1;
}

GAME_ROUTINE(0x800B59F0, void, update_options_overlay)()
{
    page.move_column(chosen_row, motion, cursor_speed, cursor_scale, is_offered, [](s32 row) { return row != Reset; });
}

static void apply_offsets()
{
    change_setting(Setting::ScreenY, offsets[Vertical]);
    change_setting(Setting::ScreenX, offsets[Horizontal]);
}

static void follow_answer(u32 pressed)
{
    if (pressed & (button_start | button_a | button_b)) {
        play_menu_adjust_sound(pressed);
        if (pressed & button_b) answer = 0;
        asks = 0;
    } else if (pressed & (button_left | button_right)) {
        play_menu_confirm_sound(pressed);
        answer = !answer;
    }
}

static void follow_buttons(const Input& input)
{
    constexpr u32 sideways = button_left | button_right;
    if (input.pressed & (button_start | button_b)) {
        play_menu_adjust_sound(input.pressed);
        phase = page_closes;
    } else if (input.held & sideways) {
        if (!(input.repeated & sideways)) return;
        play_menu_confirm_sound(input.repeated);
        if (chosen_row > Horizontal) return;
        offsets[chosen_row] =
            std::clamp(offsets[chosen_row] + sideways_step(input.repeated), -farthest_screen_offset, farthest_screen_offset);
        apply_offsets();
    } else if (input.pressed & (button_up | button_down)) {
        play_menu_move_sound(input.pressed);
        chosen_row = next_choice(chosen_row, vertical_step(input.pressed), row_count, is_offered);
    } else if (input.pressed & button_a && chosen_row == Reset) {
        offsets[Vertical] = offsets[Horizontal] = choice = dither_filter = 0;
        apply_offsets();
    }
}

GAME_ROUTINE(0x8010E8B4, HudResult, open_options_overlay_panels)(HudElement&)
{
    if (panels_opened) return HudResult::Keep;
    if (!in_front_end()) {
        page.open_title_panel();
        open_list_panel(list_box);
    }
    open_panel(20, 136, 300, 204);
    panels_opened = 1;
    return HudResult::Keep;
}

// A ramp of greys, and below it red, green and blue between blocks of white over black.
static void draw_test_pattern()
{
    constexpr u32 white = 0xFFFFFFFF, black = 0x000000FF, colours[]{0xFF0000FF, 0x00FF00FF, 0x0000FFFF};
    constexpr GraphicsCommand only_the_colour{0xFCFFFFFF, 0xFFFDF6FB};
    const auto bar = [](u32 colour, s32 left, s32 width, s32 top, s32 height) {
        screen_list.add(gfx::set_colour(colour), gfx::fill(left, top, left + width, top + height));
    };
    screen_list.add(gfx::sync, only_the_colour, gfx::set_depth(16));
    bar(white, 24, 8, 140, 20);
    for (s32 step = 0; step < 32; ++step) bar(0x08080800 * u32(step) | black, 32 + 8 * step, 8, 140, 20);
    bar(black, 288, 8, 140, 20);
    for (s32 block = 0; block < 4; ++block) {
        bar(white, 24 + 80 * block, 32, 160, 20);
        bar(black, 24 + 80 * block, 32, 180, 20);
        if (block < 3) bar(colours[block], 56 + 80 * block, 48, 160, 40);
    }
    screen_list.add(gfx::sync);
}

// Null for the rows that have none.
static Text value_in(const Formatted& room, s32 row, const OffsetFormat (&formats)[2])
{
    if (row > Horizontal) return nullptr;
    return room.write(formats[row].format, offsets[row] > 0 ? formats[row].positive : formats[row].other, s32(offsets[row]));
}

static void draw_note(s32 number, bool shown, const Global<s16>& height)
{
    Ptr<TextPanel>& panel = note_panels[number];
    if (!shown) return close_panel(panel);
    const Text text = text_bank_strings[first_note_text + number];
    select_font_locked(large_font);
    if (!panel) {
        height = measure_text_line(note_width, text) * get_line_height();
        panel = open_panel(note_x - note_width / 2 - 8, note_y - 4, note_x + note_width / 2 + 8, note_y + height + 4);
    }
    draw_text_wrapped(note_x, note_y, note_width, height, -1, 0, text);
}

GAME_ROUTINE(0x8010EA08, void, draw_options_overlay_3d)()
{
    first_note_width = second_note_width = note_width;
    set_text_depth(0);
    page.draw_column_title();
    for (s32 row = 0; row < row_count; ++row)
        if (is_offered(row))
            page.draw_column_row(row, label_bounds, grouped_text(row_texts, row), value_in(Formatted(), row, column_formats));
    end_labels();

    set_text_alignment(AlignH::Centre, AlignV::Top);
    draw_note(0, waits == 1, first_note_height);
    draw_note(1, asks == 1, second_note_height);
    set_text_alignment(AlignH::Left, AlignV::Top);
    if (asks == 1) draw_answers(note_x, note_width / 4, note_y + second_note_height - get_line_height(), answer);
}

GAME_ROUTINE(0x8010F218, HudResult, draw_options_overlay)(HudElement&)
{
    draw_test_pattern();
    if (state->is_built) {
        draw_options_overlay_3d();
        return HudResult::Keep;
    }
    page.draw_list_title();
    const s32 top = list_top();
    select_font_locked(plain_font);
    for (s32 row = 0, shown = 0; row < row_count; ++row)
        if (is_offered(row))
            draw_list_row(list_box, top + shown++ * get_line_height(), row == chosen_row, grouped_text(row_texts, row),
                          value_in(Formatted(), row, list_formats));
    end_labels();
    return HudResult::Keep;
}

}

namespace game {

GAME_ROUTINE(0x800B574C, void, show_overlay_title_box)() { position_screen::page.fit_title_panel(); }

GAME_ROUTINE(0x800B5688, void, close_menu_overlay)()
{
    using namespace position_screen;
    if (!is_open) return;
    page.free_items();
    close_text_panels(0);
    head->panel = nullptr;
    close_group(elements);
    close_message_boxes();
    panels_opened = is_open = 0;
}

GAME_ROUTINE(0x800B8C14, void, screen_position_menu_update)()
{
    using namespace position_screen;
    const Input input = page_input();
    if (!is_open) screen_position_menu_build();
    if (waits != 1) asks == 1 ? follow_answer(input.pressed) : follow_buttons(input);
    else if (game_clock_timer_expired()) {
        waits = answer = 0;
        asks = 1;
    }
    update_options_overlay();
    page.watch_controller();
    if (!front_end_aborted && phase != page_closes) return;
    close_menu_overlay();
    leave_page();
}

}
