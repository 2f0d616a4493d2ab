#include "game/frontend/modes.h"

#include "game/core/profiles.h"
#include "game/core/race_rules.h"
#include "game/frontend/lines.h"
#include "game/hooks.h"
#include "game/menus/backdrop.h"
#include "game/menus/menu_sounds.h"
#include "game/saves/awards.h"
#include "game/saves/profiles/profile_choices.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

namespace game::frontend::modes {

constexpr Global<u8> is_shown{0x803B4678};
constexpr Global<ElementGroup> group{0x803B467C};
constexpr Global<Decision> decision{0x803B46A0};
constexpr Global<f32> cursor_speed{0x803BAC18};

constexpr f32 cursor_size = 0.4f;
constexpr s32 plain_title_y = 10;

extern Routine<s32(s32 mode)> mode_is_available;
extern Routine<void()> mode_select_build, mode_select_draw;

GAME_ROUTINE(0x80399394, s32, mode_is_available)(s32 mode)
{
    const bool locked = RaceMode(mode) == RaceMode::Obstacles && !any_player_record_flag_set(obstacle_track);
    return dravik::race_players_select_hook(mode, locked ? 0 : s8(offered[mode_count * (player_count - 1) + mode]));
}

GAME_ROUTINE(0x803998C0, void, mode_select_build)()
{
    create_view_overlays();
    scene.build(hints->places());
    open_group(group, panel);
    decision = Decision::None;
    reset_player_inputs();
    const s32 last = get_profile_class(profile_of(player_inputs[0]));
    selected = last > 0 && last < mode_count ? last : 0;
    is_shown = 1;
}

GAME_ROUTINE(0x803993EC, void, mode_select_draw)()
{
    if (state->is_built != 1) return;
    const bool snap = std::exchange(state->snaps, 0);
    const PlateStyle style{motion->speed, motion->threshold, motion->out, row_images};
    f32 y = layout->top, selected_y = y;
    for (s32 mode = 0; mode < mode_count; ++mode) {
        MenuItem& item = items[mode];
        slide_plate(item, style, mode == selected, snap);
        pose_plate(item, style, 1);
        Vec3& position = item.transform.position;
        position.x = layout->x, position.z = layout->depth;
        if (snap) position.y = y;
        else approach(position.y, y, least_menu_speed);
        if (mode == selected) selected_y = y;
        const bool available = mode_is_available(mode);
        show_item(item, available);
        if (available) y -= layout->scale * layout->spacing;
    }
    MenuItem& cursor = scene[CursorItem];
    Vec3& place = cursor.transform.position;
    place.x = layout->x - 80, place.z = layout->cursor_depth;
    follow(place.y, layout->cursor_depth * selected_y / layout->depth, cursor_speed, layout->scale, snap);
    spin_cursor(cursor, motion->spin, motion->threshold, cursor_size);
}

static void leave(u32 next_state)
{
    scene.remove();
    close_group(group);
    close_message_boxes();
    is_shown = 0;
    decision = Decision::None;
    request_game_state(next_state);
}

static void read_buttons(u32 pressed)
{
    if (pressed & (button_start | button_a | button_b)) {
        play_menu_adjust_sound(pressed);
        decision = pressed & (button_start | button_a) ? Decision::Confirm : Decision::Back;
    } else if (pressed & (button_up | button_down)) {
        play_menu_move_sound(pressed);
        selected = next_choice(selected, vertical_step(pressed), mode_count, mode_is_available);
    }
}

static void run()
{
    if (is_passed(target_screen_flags == state_series ? state_series : state_race_options)) return;
    if (!is_shown) mode_select_build();
    if (!mode_is_available(selected)) selected = next_choice(selected, 1, mode_count, mode_is_available);
    mode_select_draw();
    read_buttons(menu_input_pressed);
    if (front_end_aborted) return leave(state_start_screen);
    if (has_a_player_lost_his_pak() || decision == Decision::Back) return leave(state_profiles);
    if (decision == Decision::None) return;
    race_mode = RaceMode(s32(selected));
    leave(race_mode == RaceMode::Series ? state_series : state_race_options);
}

static void draw_plain_list()
{
    draw_centred(screen_middle, plain_title_y, text_bank_strings[title_text]);
    s32 y = plain_title_y + 4 * get_line_height();
    select_font_locked(large_font);
    for (s32 mode = 0; mode < mode_count; ++mode) {
        if (!mode_is_available(mode)) continue;
        set_text_color(choice_colour(mode == selected));
        draw_text(screen_middle, y, grouped_text(row_texts, mode));
        y += get_line_height();
    }
}

static void draw_on_plates()
{
    draw_title(scene[TitlePlate], text_bank_strings[title_text]);
    select_font_locked(large_font);
    for (s32 mode = 0; mode < mode_count; ++mode) {
        if (!mode_is_available(mode) || !begin_words(items[mode], label_bounds->by_slide())) continue;
        const auto [x, y] = label_place(items[mode].transform.position, 0, -45);
        draw_text(x, y, grouped_text(row_texts, mode));
    }
}

GAME_ROUTINE(0x803A6B50, HudResult, draw_mode_list_panel)(HudElement&)
{
    set_text_depth(0);
    select_font_locked(title_font);
    set_text_color(normal_colour);
    if (state->is_built == 1) draw_on_plates();
    else draw_plain_list();
    end_labels();
    return HudResult::Keep;
}

}

namespace game::frontend {

GAME_ROUTINE(0x80399D10, void, run_mode_select_screen)() { modes::run(); }

}
