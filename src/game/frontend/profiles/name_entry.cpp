/*
 * Handles one player's buttons while he types a profile name. Each step works on typed_names,
 * name_lengths and keys, and finish makes the profile and returns to the menu; an empty name
 * creates nothing.
 */
#include "game/frontend/profiles/name_entry.h"

#include "game/menus/menu_sounds.h"
#include "game/saves/profiles/profile_files.h"

namespace game::frontend::profiles {

static void finish(s32 player)
{
    if (name_lengths[player] > 0) {
        if (const ProfileReference profile = create_profile(ports[player], address_of(typed_names[player][0]))) {
            player_inputs[player].save_profile = profile;
            cursors[player] = FirstFile;
            leave_files_of(player);
        }
        // Done even if no profile could be created, so that the menus of all players match the
        // paks.
        scan_pak_profiles();
        profile_menu_build(every_player);
    }
    profile_screen_set_step(player, Step::Menu);
}

GAME_ROUTINE(0x803968C0, void, name_entry_step, s3)(s32 player)
{
    if (pak_status[ports[player]] < 0 || pak_full[ports[player]]) return profile_screen_set_step(player, Step::Menu);
    const Input& input = player_inputs[player].input;
    const NameEntry entry{typed_names[player], name_lengths[player], keys[player]};
    entry.move(input.repeated);
    if (!(input.pressed & (button_start | button_a | button_b))) return;
    play_menu_adjust_sound(input.pressed);
    // Start jumps to the end key and is then treated like A on it. B erases, or leaves when
    // nothing is typed. The name is trimmed before finish tests its length.
    if (input.pressed & button_start) keys[player] = EndKey;
    if (!(input.pressed & (button_start | button_a)))
        name_lengths[player] > 0 ? entry.erase() : profile_screen_set_step(player, Step::Menu);
    else if (keys[player] == EndKey) entry.trim(), finish(player);
    else entry.type();
}

}
