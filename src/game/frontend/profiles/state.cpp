#include "game/frontend/profiles/state.h"

#include "game/core/devices/rumble.h"
#include "game/core/race_rules.h"
#include "game/saves/paks/paks.h"
#include "game/saves/profiles/profile_files.h"

#include <algorithm>

namespace game::frontend::profiles {

GAME_ROUTINE(0x80395E24, bool, profile_in_use_by_other, a0, a2)(ProfileReference profile, s32 player)
{
    for (s32 other = 0; profile && other < player_count; ++other)
        if (other != player && player_inputs[other].save_profile == profile) return true;
    return false;
}

static bool is_another_in_step(s32 player, Step step)
{
    for (s32 other = 0; other < player_count; ++other)
        if (other != player && steps[other] == step) return true;
    return false;
}

GAME_ROUTINE(0x80396F44, bool, other_player_naming, a1)(s32 player) { return is_another_in_step(player, Step::Naming); }
GAME_ROUTINE(0x80396EE8, bool, other_player_deleting, a1)(s32 player) { return is_another_in_step(player, Step::Deleting); }

// How many lie on the port from one on, in a direction; that one is not counted.
static s32 count_beyond(ProfileReference profile, s32 direction, s32 port)
{
    s32 count = 0;
    while ((profile = neighbour_on_port(profile, direction, port))) ++count;
    return count;
}

s32 status_of(s32 port)
{
    if (!controllers[port].connected) return NoController;
    if (!get_pak_port_result(port)) return NoPak;
    if (get_pak_port_mode(port)) return Damaged;
    return pak_port_rumble_flag(port) ? RumblePak : count_beyond(nullptr, 1, port);
}

GAME_ROUTINE(0x80394834, void, scan_pak_profiles)()
{
    for (s32 port = 0; port < port_count; ++port) {
        const s32 status = status_of(port);
        for (s32 player = 0; player < player_count; ++player)
            if (status >= 0 && pak_status[port] < 0 && ports[player] == port) snaps[player] = 1;
        pak_status[port] = status;
        pak_full[port] = status >= 0 && !has_room_for_profile(port);
    }
}

static void list_rows_of(s32 player)
{
    const s32 status = pak_status[ports[player]];
    const bool choosing = steps[player] != Step::Deleting, full = pak_full[ports[player]];
    port_status[player] = status;
    auto &can_choose = selectable[player], &can_see = shown[player];
    for (s32 row = 0; row < row_count; ++row) can_choose[row] = is_file_row(row) && row - FirstFile < status;
    can_choose[Guest] = can_choose[Port] = choosing;
    can_choose[NewProfile] = choosing && status >= 0 && !full;
    can_choose[DeleteProfile] = choosing && status > 0;
    s32 count = 0;
    for (s32 row = 0; row < row_count; ++row) {
        can_see[row] = row == PakMessage ? status <= 0 || (full && choosing) : row == Port || can_choose[row];
        count += can_see[row];
    }
    shown_counts[player] = count;
}

GAME_ROUTINE(0x80394564, void, profile_menu_build, a1)(s32 whose)
{
    if (whose != every_player) return list_rows_of(whose);
    for (s32 player = 0; player < player_count; ++player) list_rows_of(player);
}

// The cursor goes to the profile that the player had.
static void return_to_menu(s32 player)
{
    const ProfileReference profile = player_inputs[player].save_profile;
    s32& cursor = cursors[player];
    if (is_open(profile) && (*profile)->note) {
        row_files[player] = profile;
        ports[player] = port_of((*profile)->note);
        if (is_file_row(cursor)) cursor = std::min<s32>(FirstFile + count_beyond(profile, -1, ports[player]), LastFile);
    } else {
        row_files[player] = address_of(guest_profiles) + player;
        if (steps[player] != Step::Naming && steps[player] != Step::Deleting)
            ports[player] = player_inputs[player].port % port_count;
        if (is_file_row(cursor)) cursor = Guest;
    }
    controls_chosen[player] = 0;
}

void give_up_profile(s32 player)
{
    const ProfileReference profile = std::exchange(player_inputs[player].save_profile, nullptr);
    if (profile) set_note_in_use((*profile)->note, 0);
}

GAME_ROUTINE(0x80394B00, void, profile_screen_set_step, s0, s1)(s32 player, Step step)
{
    if (step == Step::Menu) {
        return_to_menu(player);
    } else if (step == Step::Naming) {
        for (s32 i = 0; i <= longest_name; ++i) typed_names[player][i] = 0;
        keys[player] = name_lengths[player] = 0;
    } else if (step == Step::Deleting) {
        delete_cursors[player] = Port;
        delete_asking[player] = delete_yes[player] = delete_done[player] = 0;
    }
    if (step != Step::Ready && step != Step::Controls) give_up_profile(player);
    steps[player] = step;
    snaps[player] = 1;
    profile_menu_build(player);
}

void leave_files_of(s32 player)
{
    for (s32 other = 0; other < player_count; ++other) {
        if (other == player || ports[other] != ports[player] || !is_file_row(cursors[other])) continue;
        cursors[other] = Port;
        row_files[other] = nullptr;
    }
}

}
