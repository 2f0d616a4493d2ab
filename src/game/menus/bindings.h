// Which control each of the game's actions has: throttle, brake, steering and the others, in the order of a player's record.
#pragma once

#include "game/core/profiles.h"

namespace game {

using Bindings = u8[control_count];
inline const Live<Bindings> default_bindings{0x8013C228};
inline const Live<u8[port_count][control_count]> chosen_bindings{0x8013C068};  // by port
inline const Live<u8[port_count]> bindings_changed{0x80139300};

inline constexpr Global<u32[26]> control_masks{0x801118E4};  // the buttons of each control, or the number of an axis

void take_stored_bindings(s32 player);  // from his profile, as those that are chosen for his port

// Lets them hold for all players, and keeps in their profiles those that have changed.
extern Routine<void(s32 defaults)> save_race_profile;

}
