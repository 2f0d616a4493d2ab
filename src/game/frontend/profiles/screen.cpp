// What the players' buttons do on the screen of profiles.

#include "game/menus/controls/screen.h"
#include "game/core/race_rules.h"
#include "game/frontend/profiles/name_entry.h"
#include "game/frontend/profiles/scene.h"
#include "game/menus/bindings.h"
#include "game/menus/menu_sounds.h"
#include "game/saves/awards.h"
#include "game/saves/paks/paks.h"
#include "game/saves/profiles/profile_files.h"
#include "game/saves/profiles/profile_settings.h"
#include "game/vehicle/player.h"

namespace game::frontend::profiles {

constexpr Global<u8> is_shown{0x803B5ED0};
constexpr Global<Decision> outcome{0x803B5ED4};

constexpr u32 up_or_down = button_up | button_down, left_or_right = button_left | button_right;

extern Routine<void()> profile_screen_init, profile_screen_teardown;
extern Routine<void(s32 player)> profile_menu_step, profile_delete_step;

static ProfileReference guest_of(s32 player) { return address_of(guest_profiles) + player; }

static bool can_rest_on(s32 player, s32 row)
{
    if (row == NewProfile && other_player_naming(player)) return false;
    if (row == DeleteProfile && other_player_deleting(player)) return false;
    if (is_file_row(row) && (!is_open(row_files[player]) || profile_in_use_by_other(row_files[player], player))) return false;
    return selectable[player][row];
}

static FileWindow window_of(s32 player, s32 row) { return {ports[player], pak_status[ports[player]], row, row_files[player]}; }

static s32 search(s32 player, s32 row, s32 direction)
{
    FileWindow window = window_of(player, row);
    window.search(direction, row_count, [=](s32 row) { return can_rest_on(player, row); });
    return window.row;
}

static s32 move(s32 player, s32 row, const Input& input)
{
    play_menu_move_sound(input.repeated);
    FileWindow window = window_of(player, row);
    window.move(vertical_step(input.repeated), row_count, [=](s32 row) { return can_rest_on(player, row); });
    return window.row;
}

static void take_profile(s32 player, bool with_controls)
{
    const bool on_pak = is_file_row(cursors[player]);
    const ProfileReference profile = player_inputs[player].save_profile = on_pak ? row_files[player] : guest_of(player);
    if (!with_controls) return profile_screen_set_step(player, Step::Ready);
    if (on_pak && !load_profile(profile)) return;
    controls::is_open[player] = 1;
    set_note_in_use((*profile)->note, 1);
    profile_screen_set_step(player, Step::Controls);
}

GAME_ROUTINE(0x80396FA0, void, profile_menu_step, s0)(s32 player)
{
    s32& cursor = cursors[player];
    if (!can_rest_on(player, cursor)) {
        cursor = search(player, cursor, -1);
        controls_chosen[player] = 0;
    }
    const Input& input = player_inputs[player].input;
    const bool on_profile = cursor == Guest || is_file_row(cursor);
    if (input.pressed & (button_start | button_a | button_b)) {
        play_menu_adjust_sound(input.pressed);
        if (input.pressed & button_start) take_profile(player, false);
        else if (!(input.pressed & button_a)) outcome = Decision::Back;
        else if (on_profile) take_profile(player, controls_chosen[player]);
        else if (cursor == NewProfile) profile_screen_set_step(player, Step::Naming);
        else if (cursor == DeleteProfile) profile_screen_set_step(player, Step::Deleting);
    }
    if (input.repeated & left_or_right) {
        if (!on_profile && cursor != Port) return;
        play_menu_confirm_sound(input.repeated);
        if (on_profile) {
            controls_chosen[player] = !controls_chosen[player];
        } else {
            ports[player] = (ports[player] + (input.repeated & button_right ? 1 : port_count - 1)) % port_count;
            profile_menu_build(every_player);
            snaps[player] = 1;
        }
    } else if (input.repeated & up_or_down) {
        controls_chosen[player] = 0;
        cursor = move(player, cursor, input);
    }
}

// Whether the menu of files to delete has to close, for there are none.
static bool lacks_files(s32 player)
{
    if (pak_status[ports[player]] < 1) return true;
    if (can_rest_on(player, delete_cursors[player])) return false;
    delete_cursors[player] = search(player, delete_cursors[player], 1);
    delete_asking[player] = 0;  // the answer must not count for another file
    snaps[player] = 1;
    return !can_rest_on(player, delete_cursors[player]);
}

static void answer_question(s32 player, u32 pressed)
{
    const bool deletes = !(pressed & (button_start | button_b)) && delete_yes[player];
    play_menu_adjust_sound(deletes || pressed & button_start ? pressed : button_b);
    delete_asking[player] = delete_yes[player] = 0;
    if (!deletes) return;
    delete_profile(row_files[player]);
    if (is_open(row_files[player])) return;
    leave_files_of(player);
    row_files[player] = nullptr;
    scan_pak_profiles();
    profile_menu_build(every_player);
    delete_cursors[player] = Guest;
    delete_done[player] = 1;
}

GAME_ROUTINE(0x80395E8C, void, profile_delete_step, s0)(s32 player)
{
    if (!delete_done[player] && lacks_files(player)) return profile_screen_set_step(player, Step::Menu);
    const Input& input = player_inputs[player].input;
    if (input.pressed & (button_start | button_a | button_b)) {
        if (delete_asking[player]) return answer_question(player, input.pressed);
        play_menu_adjust_sound(input.pressed);
        if (delete_done[player] || input.pressed & (button_start | button_b))
            return profile_screen_set_step(player, Step::Menu);
        copy_player_name(address_of(delete_names[player]), address_of((*row_files[player])->name));
        delete_asking[player] = 1;
    } else if (delete_asking[player] && input.repeated & left_or_right) {
        play_menu_confirm_sound(input.repeated);
        delete_yes[player] = !delete_yes[player];
    } else if (!delete_asking[player] && !delete_done[player] && input.repeated & up_or_down) {
        delete_cursors[player] = move(player, delete_cursors[player], input);
    }
}

static void ready_step(s32 player)
{
    const PlayerInputRecord& record = player_inputs[player];
    const bool backs_out = record.input.pressed & button_b;
    if (backs_out) play_menu_adjust_sound(record.input.pressed);
    if (backs_out || !record.save_profile || has_lost_his_pak(player)) profile_screen_set_step(player, Step::Menu);
}

static void controls_step(s32 player)
{
    if (controls::is_open[player]) return;
    if (const ProfileReference profile = player_inputs[player].save_profile) pak_file_release(profile);
    profile_screen_set_step(player, Step::Menu);
}

GAME_ROUTINE(0x80397FFC, void, profile_screen_init)()
{
    scan_pak_profiles();
    for (s32 player = 0; player < player_count; ++player) {
        car_teams[player] = player_inputs[player].port = player;
        cursors[player] = FirstFile;
        profile_screen_set_step(player, Step::Menu);
    }
    build_scene();
    outcome = Decision::None;
    reset_player_inputs();
    is_shown = 1;
}

GAME_ROUTINE(0x803949CC, void, profile_screen_teardown)()
{
    remove_scene();
    is_shown = 0;
}

static void leave(u32 next_state)
{
    profile_screen_teardown();
    request_game_state(next_state);
}

static void admit_players()
{
    for (s32 player = 0; player < port_count; ++player) {
        if (player >= 2) set_player_flag_b(player, player < player_count);
        if (player >= player_count) continue;
        bind_player_controller(player, 1);
        take_stored_bindings(player);
    }
    update_award_tables();
}

static bool load_profiles()
{
    for (ProfileReference profile = first_profile(); profile; profile = (*profile)->next)
        if (!profile_in_use_by_other(profile, -1)) pak_file_release(profile);
    for (s32 player = 0; player < player_count; ++player) {
        const ProfileReference profile = player_inputs[player].save_profile;
        if (!load_profile(profile)) return false;
        set_note_in_use((*profile)->note, 1);
    }
    take_settings_of_players();
    return true;
}

static bool holds_for_all(const auto& condition)
{
    for (s32 player = 0; player < player_count; ++player)
        if (!condition(player)) return false;
    return true;
}

static void conclude()
{
    if (holds_for_all([](s32 player) { return steps[player] == Step::Ready; })) {
        if (load_profiles()) {
            admit_players();
            return leave(state_race_kinds);
        }
        for (s32 player = 0; player < player_count; ++player) {
            cursors[player] = FirstFile;
            profile_screen_set_step(player, Step::Menu);
        }
    } else if (outcome == Decision::Back) {
        leave(state_main_menu);
        for (s32 player = 0; player < port_count; ++player) give_up_profile(player);
    }
}

static bool has_profile(s32 player)
{
    const ProfileReference profile = player_inputs[player].save_profile;
    return profile == guest_of(player) || is_open(profile);
}

static void take_step(s32 player)
{
    switch (steps[player]) {
    case Step::Menu: return profile_menu_step(player);
    case Step::Ready: return ready_step(player);
    case Step::Controls: return controls_step(player);
    case Step::Naming: return name_entry_step(player);
    case Step::Deleting: return profile_delete_step(player);
    default: return;
    }
}

static void run()
{
    if (!holds_for_all(has_profile)) target_screen_flags = state_start;
    if (is_passed(state_race_kinds)) return admit_players();
    if (!is_shown) profile_screen_init();
    for (s32 player = 0; player < player_count; ++player) {
        take_step(player);
        profile_screen_draw_player(player);
    }
    run_controls_screen();
    if (front_end_aborted) leave(state_start_screen);
    else conclude();
    scan_pak_profiles();
    profile_menu_build(every_player);
}

}

namespace game::frontend {

GAME_ROUTINE(0x8039842C, void, run_profile_screen)() { profiles::run(); }

}
