/*
 * Installs hooks that widen the game's own answers. Each reads its option when called, so a change
 * applies without installing them again, and with the option off the game's limit stands.
 */
#include "enhancements/races.h"

#include "game/core/devices/controllers.h"
#include "game/core/race_rules.h"
#include "game/hooks.h"
#include "game/hud/map.h"
#include "settings/settings.h"

namespace dravik {

using namespace game;

// With three or four players, a single race or practice gets 1, whatever the game offered.
static s32 offer_mode(s32 mode, s32 offered)
{
    const bool is_race = RaceMode(mode) == RaceMode::Single || RaceMode(mode) == RaceMode::Practice;
    return race_players_up_to_four && is_race && player_count > 2 ? 1 : offered;
}

// When every port has a player, at most one computer car is admitted; a wish for 3 becomes 1.
static s32 admit_computer_cars(s32 wished)
{
    if (!race_players_up_to_four) return 0;
    return player_count == port_count ? std::min(wished, 1) : wished;
}

void lift_race_limits()
{
    ghost_save_eligible_hook = [](bool offered, bool driver_has_note) { return save_ghosts_on ? driver_has_note : offered; };
    ghost_save_hook = [](bool begins_alike, bool has_whole_name) { return save_ghosts_on ? has_whole_name : begins_alike; };
    race_players_select_hook = offer_mode;
    race_players_setup_hook = admit_computer_cars;
    race_position_hook = [](bool shown) { return shown || race_position_always; };
    split_screen_map_hook = [](u32 image_name) { return split_screen_map_large ? large_map.address : image_name; };
}

}
