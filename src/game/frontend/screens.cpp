/*
 * Answers small questions for the front end's screens: whether a screen is merely passed through,
 * whether a port has room for a profile, and whether a player's pak is gone.
 */
#include "game/frontend/screens.h"

#include "game/core/game_state.h"
#include "game/core/profiles.h"
#include "game/core/race_rules.h"
#include "game/saves/paks/paks.h"
#include "game/saves/profiles/profile_block.h"

#include <algorithm>
#include <ranges>

namespace game::frontend {

bool is_passed(u32 next_state)
{
    // state_start also stands for no target, so once the target is reached the passing ends and
    // this screen stays.
    if (target_screen_flags == state_flags) target_screen_flags = state_start;
    if (target_screen_flags == state_start) return false;
    request_game_state(next_state);
    return true;
}

bool has_room_for_profile(s32 port)
{
    return get_pak_free_pages(port) >= bytes_to_pak_pages(profile_size) && count_free_pak_notes(port);
}

bool has_lost_his_pak(s32 player)
{
    const ProfileReference profile = player_inputs[player].save_profile;
    // A profile without a note lies on no pak, so it does not count as lost.
    return profile && (*profile)->note && get_pak_port_state(port_of((*profile)->note));
}

bool has_a_player_lost_his_pak() { return std::ranges::any_of(std::views::iota(0, s32(player_count)), has_lost_his_pak); }

}
