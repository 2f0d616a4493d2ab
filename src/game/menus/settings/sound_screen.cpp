#include "game/menus/settings/sound_screen.h"

#include "game/core/settings.h"
#include "game/menus/backdrop.h"
#include "game/menus/menu_sounds.h"
#include "game/menus/settings/settings_screens.h"
#include "game/race/feedback.h"
#include "game/saves/profiles/profile_settings.h"
#include "game/sound/commands.h"
#include "game/text/composed.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

#include <algorithm>

namespace game::sound_screen {

constexpr Global<u8> is_open{0x8011062C}, panels_opened{0x80110634};
constexpr Global<ElementGroup> elements{0x80110630};
constexpr Global<s32> phase{0x8011063C}, shown_music{0x80110640}, changed_music{0x80110644};
constexpr Global<ListBox> list_box{0x80110650};
constexpr Global<f32> cursor_speed{0x801543D0};

constexpr s32 menu_song = 6, music_of_track = song_count, music_choices = menu_music_off + 1;

extern Routine<void()> open_sound_screen, layout_sound_screen, animate_sound_screen_models, draw_sound_screen_title,
    close_sound_screen, draw_settings_summary_3d;

static Text in_capitals(const Formatted& text)
{
    for (Text letter = text; *letter; ++letter)
        if (*letter >= 'a' && *letter <= 'z') *letter = *letter - 'a' + 'A';
    return text;
}

// A pak can hold any number, so all that is no song and not the track's music counts as none.
static Text music_name(s32 music)
{
    if (u32(music) < song_count) return song_names[music];
    return music == music_of_track ? text_bank_strings[music_of_track_text] : grouped_text(switch_texts, 0);
}

static Text value_in(const Formatted& room, s32 row, const Text (&formats)[2])
{
    if (row == Music) room.copy(music_name(shown_music));
    else if (row == Output) room.copy(grouped_text(output_texts, setting(Setting::SoundOutput) != 0));
    else room.write(formats[row], s32(setting(row == EffectVolume ? Setting::EffectVolume : Setting::MusicVolume)));
    return in_capitals(room);
}

GAME_ROUTINE(0x800D6E7C, void, layout_sound_screen)()
{
    select_font_locked(large_font);
    s32 labels = 0, values = 0;
    const auto widen = [](s32& width, Text text) { width = std::max(width, measure_text_width(text, whole_text)); };
    for (s32 row = 0; row < row_count; ++row) widen(labels, grouped_text(row_texts, row));
    for (const Text text : {widest_volumes[0], widest_volumes[1], grouped_text(output_texts, 0), grouped_text(output_texts, 1)})
        widen(values, text);
    for (s32 music = 0; music < music_choices; ++music) {
        const Formatted name;
        name.copy(music_name(music));
        widen(values, in_capitals(name));
    }
    fit_list_box(list_box, labels, values, row_count);
}

// Music that is playing goes on.
static void play_music(f32 fade_seconds)
{
    sound_post_volume_fade(f32(setting(Setting::MusicVolume)) / loudest_volume, fade_seconds, 1, 0);
    if (u32(shown_music) < song_count) sound_post_load_group(shown_music, 1);
    else if (shown_music == music_of_track && in_front_end()) sound_post_load_group(menu_song, 1);
    else if (shown_music == music_of_track) start_race_music(0);
}

static void restart_music(f32 fade_seconds)
{
    sound_post_unload_group();
    play_music(fade_seconds);
}

static bool row_is_about_music() { return chosen_row == MusicVolume || chosen_row == Music; }

GAME_ROUTINE(0x800D71D0, void, open_sound_screen)()
{
    layout_sound_screen();
    if (in_front_end()) {
        page.create_items();
        set_item_image(page.title(), title_image);
        open_group(elements, column_element);
    } else open_group(elements, list_elements);
    reset_player_inputs();
    phase = 0;
    shown_music = setting(Setting::Music);
    if (row_is_about_music()) restart_music(fades->opening);
    is_open = 1;
}

GAME_ROUTINE(0x800D6698, void, close_sound_screen)()
{
    sound_post_unload_group();
    if (!is_open) return;
    page.free_items();
    if (!in_front_end()) {
        close_text_panels(0);
        head->panel = nullptr;
    }
    close_group(elements);
    close_message_boxes();
    panels_opened = is_open = 0;
}

GAME_ROUTINE(0x800D6914, void, animate_sound_screen_models)()
{
    const auto always = [](s32) { return true; };
    page.move_column(chosen_row, motion, cursor_speed, cursor_scale, always, always);
}

GAME_ROUTINE(0x800D67C0, void, draw_sound_screen_title)() { page.fit_title_panel(); }

static s32 wrapped(s32 value, s32 last) { return value > last ? 0 : value < 0 ? last : value; }

static void change_value(s32 step)
{
    if (chosen_row == Music) {
        changed_music = shown_music = wrapped(shown_music + step, music_choices - 1);
        change_setting(Setting::Music, shown_music);
        restart_music(fades->choosing);
    } else if (chosen_row == Output) {
        change_setting(Setting::SoundOutput, setting(Setting::SoundOutput) == 0);
    } else {
        const Setting volume = chosen_row == EffectVolume ? Setting::EffectVolume : Setting::MusicVolume;
        const bool was_silent = setting(volume) == 0;
        change_setting(volume, wrapped(setting(volume) + step, loudest_volume),
                       chosen_row == EffectVolume ? fades->effect_volume : fades->music_volume);
        if (was_silent && chosen_row == MusicVolume) play_music(fades->music_volume);  // a silent race has loaded none
    }
}

static void follow_buttons(u32 pressed)
{
    if (pressed & (button_start | button_b)) {
        play_menu_adjust_sound(pressed);
        phase = page_closes;
    } else if (pressed & button_a) {
        if (chosen_row == Music) restart_music(fades->confirming);
    } else if (pressed & (button_up | button_down)) {
        play_menu_move_sound(pressed);
        chosen_row = wrapped(chosen_row + vertical_step(pressed), row_count - 1);
        if (row_is_about_music()) play_music(fades->moving);
    } else if (pressed & (button_left | button_right)) {
        play_menu_confirm_sound(pressed);
        change_value(sideways_step(pressed));
    }
}

GAME_ROUTINE(0x800FECA4, HudResult, open_settings_summary_panel)(HudElement&)
{
    if (!panels_opened && !in_front_end()) {
        page.open_title_panel();
        open_list_panel(list_box);
    }
    panels_opened = 1;
    return HudResult::Keep;
}

GAME_ROUTINE(0x800FEE04, void, draw_settings_summary_3d)()
{
    set_text_depth(0);
    page.draw_column_title();
    for (s32 row = 0; row < row_count; ++row)
        page.draw_column_row(row, label_bounds, grouped_text(row_texts, row), value_in(Formatted(), row, column_formats));
    end_labels();
}

GAME_ROUTINE(0x800FF298, HudResult, draw_settings_summary)(HudElement&)
{
    if (state->is_built) {
        draw_settings_summary_3d();
        return HudResult::Keep;
    }
    page.draw_list_title();
    const s32 top = list_top();
    select_font_locked(large_font);
    for (s32 row = 0; row < row_count; ++row)
        draw_list_row(list_box, top + row * get_line_height(), row == chosen_row, grouped_text(row_texts, row),
                      value_in(Formatted(), row, list_formats));
    end_labels();
    return HudResult::Keep;
}

}

namespace game {

GAME_ROUTINE(0x800D7634, void, run_sound_screen)()
{
    using namespace sound_screen;
    const u32 pressed = page_input().pressed;
    if (!is_open) open_sound_screen();
    follow_buttons(pressed);
    animate_sound_screen_models();
    page.watch_controller();
    if (!front_end_aborted && phase != page_closes) return;
    close_sound_screen();
    leave_page();
}

}
