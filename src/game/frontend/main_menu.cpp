#include "game/frontend/main_menu.h"

#include "game/core/devices/controllers.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/frontend/codes.h"
#include "game/menus/backdrop.h"
#include "game/menus/menu_sounds.h"
#include "game/sound/commands.h"
#include "game/text/composed.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

namespace game {

extern Routine<void()> frontend_noop;
GAME_ROUTINE(0x800EE7AC, void, frontend_noop)() {}

}

namespace game::frontend::main_menu {

constexpr Global<u8> is_shown{0x803B65DC};
constexpr Global<ElementGroup> group{0x803B65E0};
constexpr Global<s32> controller_count{0x803B6A6C};
constexpr Global<Decision> decision{0x803B6A70};
constexpr Global<f32> cursor_speed{0x803BAC1C}, marker_speed{0x803BAC60};

constexpr u32 button_for_texts = 0x100;
constexpr s32 menu_music = 6, missing_colour = 3;

// Where each row leads. Without a state the menu begins anew.
constexpr u32 destinations[row_count] = {
    state_profiles, state_records, state_settings, state_sounds, state_screen_position, 0, state_unlockable_options,
};

extern Routine<s32(s32 row)> main_menu_item_available;
extern Routine<void()> main_menu_build, main_menu_draw, draw_menu_panel_3d;

GAME_ROUTINE(0x8038F744, s32, main_menu_item_available)(s32 row)
{
    if (row == Extras) return s8(codes_entered[extras_code]);
    return row == Texts && !(menu_input_held & button_for_texts) ? 0 : s8(offered[row]);
}

static void start_music(f32 fade)
{
    if (setting(Setting::Music) >= menu_music_off) return;
    sound_post_volume_fade_simple(f32(setting(Setting::MusicVolume)) / 10, fade);
    sound_post_load_group(menu_music, 1);
}

GAME_ROUTINE(0x8038FFD8, void, main_menu_build)()
{
    start_music(motion->music_fade);
    create_view_overlays();
    scene.build(fixture_places);
    open_group(group, panel);
    decision = Decision::None;
    reset_player_inputs();
    if (!codes_entered[extras_code]) select_button_sequence(extras_code);
    is_shown = 1;
}

static void tear_down()
{
    close_group(group);
    close_message_boxes();
    scene.remove();
    is_shown = 0;
}

// The numbers stand on a plate of their own, with a marker behind the one that counts.
static void move_player_count(PlateStyle style, f32 nearness, bool snap)
{
    const f32 scale = layout->scale;
    MenuItem &plate = items[CountPlate], &marker = items[CountMarker];
    plate.slide = items[Race].slide;
    plate.transform.position = Vec3{layout->x + 160 * scale, layout->top, layout->depth} * motion->count_plate_nearness;
    style.images = count_images;
    pose_plate(plate, style, scale);

    Vec3& position = marker.transform.position;
    follow(position.x, nearness * layout->x + scale * (22.5f * f32(player_count) + 72), marker_speed, scale, snap);
    position.y = nearness * layout->top, position.z = layout->cursor_depth;
    set_item_image(marker, plate.slide > style.threshold ? marker_images.out : marker_images.at_rest);
    tilt_item(marker, plate.slide + style.threshold, scale);
    Mat3& axes = marker.transform.rotation;
    axes.right *= 0.6f, axes.up *= motion->cursor_size, axes.forward *= motion->cursor_size;
}

GAME_ROUTINE(0x8038F79C, void, main_menu_draw)()
{
    if (!state->is_built) return;
    const bool snap = std::exchange(state->snaps, 0);
    const PlateStyle style{motion->speed, motion->threshold, motion->out, row_images};
    const f32 scale = layout->scale, nearness = layout->cursor_depth / layout->depth;
    f32 y = layout->top;
    for (s32 row = 0; row < row_count; ++row) {
        const bool available = main_menu_item_available(row);
        show_item(items[row], available);
        if (!available) continue;
        slide_plate(items[row], style, row == selected, snap);
        items[row].transform.position = {layout->x, y, layout->depth};
        pose_plate(items[row], style, scale);
        y -= scale * layout->spacing;
    }
    MenuItem& cursor = scene[CursorItem];
    Vec3& place = cursor.transform.position;
    place.x = nearness * layout->x - 60 * scale, place.z = layout->cursor_depth;
    follow(place.y, nearness * items[selected].transform.position.y, cursor_speed, scale, snap);
    spin_cursor(cursor, motion->spin, motion->threshold, motion->cursor_size * scale);
    move_player_count(style, nearness, snap);
}

// Players use the ports from the first on, without a gap.
static void count_controllers()
{
    s32 count = 0;
    while (count < port_count && controllers[count].connected == 1) ++count;
    controller_count = count;
    if (count < player_count) player_count = std::max(count, 1);
}

static void read_buttons(u32 pressed)
{
    if (pressed & (button_start | button_a | button_b)) {
        play_menu_adjust_sound(pressed);
        if (pressed & button_start) selected = Race;
        decision = pressed & (button_start | button_a) ? Decision::Confirm : Decision::Back;
    } else if (pressed & (button_left | button_right)) {
        play_menu_confirm_sound(pressed);
        const s32 most = std::max<s32>(controller_count, 1);
        if (selected == Race) player_count = (player_count - 1 + (pressed & button_left ? most - 1 : 1)) % most + 1;
    } else if (pressed & (button_up | button_down)) {
        play_menu_move_sound(pressed);
        selected = next_choice(selected, vertical_step(pressed), row_count, main_menu_item_available);
    }
}

static void leave()
{
    tear_down();
    if (front_end_aborted || decision == Decision::Back) {
        request_game_state(state_start_screen);
    } else if (destinations[selected]) {
        request_game_state(destinations[selected]);
    } else if (selected == Silence) {
        sound_post_unload_group();
        sound_post_stop_all();
        frontend_noop();
    }
    decision = Decision::None;
}

static void run()
{
    if (!front_end_aborted) menu_was_open = 1;
    if (is_passed(state_profiles)) {
        if (!(target_screen_flags & race_stages)) start_music(passing_music_fade);
        return;
    }
    if (!is_shown) main_menu_build();
    if (!main_menu_item_available(selected)) selected = next_choice(selected, 1, row_count, main_menu_item_available);
    count_controllers();
    read_buttons(menu_input_pressed);
    main_menu_draw();
    if (front_end_aborted || decision != Decision::None) leave();
    if (!codes_entered[extras_code]) codes_entered[extras_code] = match_button_sequence();
}

static void draw_player_counts()
{
    const auto [x, y] = label_place(items[CountPlate].transform.position);
    for (s32 count = 1; count <= port_count; ++count) {
        const bool pulses = selected == Race && count == player_count;
        set_text_color(count > controller_count ? missing_colour : pulses ? pulsing_colour : shadow_colour);
        draw_centred(x - 18 + 16 * (count - 1), y, Formatted(number_format, count));
    }
}

static void set_row_colour(bool chosen)
{
    if (chosen) set_text_color(pulsing_colour);
    else set_text_rgba(224, 224, 224, 255);
}

GAME_ROUTINE(0x803ADDA8, void, draw_menu_panel_3d)()
{
    draw_title(scene[TitlePlate], text_bank_strings[title_text]);
    select_font_locked(large_font);
    for (s32 row = 0; row < row_count; ++row) {
        if (!main_menu_item_available(row) || !begin_words(items[row], label_bounds)) continue;
        set_row_colour(items[row].slide >= label_bounds->pulsing);
        const auto [x, y] = label_place(items[row].transform.position);
        draw_text(x - 35, y, grouped_text(row_texts, row));
        if (row == Race) draw_player_counts();
    }
}

static void draw_plain_counts(s32 y)
{
    for (s32 count = 1; count <= port_count; ++count) {
        const s32 x = 230 + 16 * (count - 1);
        const Formatted number(plain_number_format, count);
        if (count == player_count && selected != Race) {
            set_text_rgba(0, 0, 0, 255);
            draw_text(x + 1, y + 1, number);
        }
        if (count == player_count) set_row_colour(selected == Race);
        else set_text_rgba(64, 64, 64, 255);
        draw_text(x, y, number);
    }
}

static void draw_plain_list()
{
    set_text_alignment(AlignH::Centre, AlignV::Top);
    select_font_locked(title_font);
    draw_text_in_color(screen_middle, 10, normal_colour, text_bank_strings[title_text]);
    select_font_locked(large_font);
    f32 y = 40;
    for (s32 row = 0; row < row_count; ++row) {
        if (!main_menu_item_available(row)) continue;
        set_row_colour(row == selected);
        draw_text(screen_middle, truncate(y), grouped_text(row_texts, row));
        if (row == Race) draw_plain_counts(truncate(y));
        y += 22.5f;
    }
}

GAME_ROUTINE(0x803AE1C0, HudResult, draw_menu_panel)(HudElement&)
{
    set_text_depth(0);
    if (state->is_built == 1) draw_menu_panel_3d();
    else draw_plain_list();
    end_labels();
    return HudResult::Keep;
}

}

namespace game::frontend {

GAME_ROUTINE(0x80390418, void, run_main_menu_screen)() { main_menu::run(); }

}
