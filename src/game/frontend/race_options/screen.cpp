// The screen on which the track and the rules of the coming race are chosen.

#include "game/core/data/heap.h"
#include "game/core/profiles.h"
#include "game/core/series.h"
#include "game/frontend/race_options/labels.h"
#include "game/frontend/race_options/preview.h"
#include "game/menus/backdrop.h"
#include "game/menus/menu_sounds.h"
#include "game/race/rules.h"
#include "game/saves/profiles/profile_choices.h"

#include <algorithm>

namespace game::frontend::race_options {

constexpr Global<ElementGroup> group{0x803B7CD0};
constexpr Global<u8> is_shown{0x803B7CD4}, unread_flag{0x803BA910};
constexpr Global<s16> remembered_track{0x803BA84E};

constexpr u32 buttons_for_changes = button_left | button_right | 0x80;

extern Routine<void()> build_race_options_screen, close_race_options_screen;

// Each profile keeps a track for each kind of race.
static void remember_track()
{
    track_to_preview = remembered_track = selected_track;
    for (s32 player = 0; player < player_count; ++player)
        store_record_field(profile_of(player_inputs[player]), mode_number(), selected_track - tracks_of_mode().first);
}

static s32 first_track()
{
    if (race_mode == RaceMode::Series) return series_races[series_race_number].track;
    const s32 first = tracks_of_mode().first;
    const s32 track = first + get_class_byte0(profile_of(player_inputs[0]), mode_number());
    return track_selectable(track) ? track : first;
}

GAME_ROUTINE(0x8038DFEC, void, build_race_options_screen)()
{
    cursor = first_shown = unread_flag = 0;
    build_track_preview_models();
    selected_track = first_track();
    remember_track();
    read_settings();
    list_options();
    setup_players();
    create_view_overlays();
    build_race_options_objects();
    open_group(group, elements);
    build_ring();
    begin_preview();
    reset_player_inputs();
    is_shown = 1;
}

GAME_ROUTINE(0x8038B940, void, close_race_options_screen)()
{
    scene.remove();
    close_group(group);
    close_message_boxes();
    free_option_preview();
    free_track_models();
    scene_reset();
    is_shown = 0;
}

static void leave(u32 next_state)
{
    close_race_options_screen();
    request_game_state(next_state);
}

static void move_cursor(s32 step)
{
    if (step == 0 || listed_count == 0 || track_needs_more_memory()) return;
    play_menu_move_sound(menu_input_repeat);
    cursor = (cursor + listed_count + step) % listed_count;
}

static void change_chosen(s32 step)
{
    const Option option = chosen_option();
    if (step == 0 || !can_change(option)) return;
    play_menu_confirm_sound(menu_input_repeat);
    change(option, step);
    if (option == Track) {
        turn_ring(step);
        if (!expansion_memory_flag) state->snaps = 1;
    } else if (option == Backwards || option == Direction) {
        free_option_preview();
        build_option_preview();
        if (option == Backwards) highlight_phase = 1 - highlight_phase;
    }
    setup_players();
    store_settings(0);
}

static void read_directions()
{
    if (menu_input_held & buttons_for_changes) change_chosen(sideways_step(menu_input_repeat));
    else move_cursor(vertical_step(menu_input_repeat));
    // The cursor keeps off the first and the last row that are shown, as long as there are more.
    first_shown = std::max(std::min(std::clamp<s32>(first_shown, cursor - 2, cursor - 1), listed_count - shown_rows), 0);
    cursor_can_change = race_mode != RaceMode::Series || can_change(chosen_option());
    if (selected_track != remembered_track) remember_track();
}

static void run()
{
    if (is_passed(state_car_setup)) return;
    if (!is_shown) build_race_options_screen();
    update_race_options_scene();
    if (has_a_player_lost_his_pak()) return leave(state_profiles);
    if (front_end_aborted) return leave(state_start_screen);
    const u32 pressed = menu_input_pressed;
    if (pressed & (button_start | button_a) && !track_needs_more_memory()) {
        play_menu_adjust_sound(pressed);
        for (s32 player = 0; player < player_count; ++player) store_settings(player);
        return leave(state_car_setup);
    }
    if (pressed & button_b) {
        play_menu_adjust_sound(button_b);
        return leave(race_mode == RaceMode::Series ? state_series : state_race_kinds);
    }
    read_directions();
    update_option_preview();
    update_track_models();
    update_option_backdrop(false);
    view_reset(1);
    views_update();
}

}

namespace game::frontend {

GAME_ROUTINE(0x8038E5DC, void, run_race_options_screen)() { race_options::run(); }

}
