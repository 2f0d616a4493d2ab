// The order of the players when a race ends.
#pragma once

#include "guest/routine.h"

namespace game {

inline constexpr Global<u8[4]> standings{0x80143F54};         // cars, the winner first
inline constexpr Global<u8[4]> ties_with_leader{0x80150B68};  // by place
inline constexpr Global<s32> tied_with_leader{0x80150B60};

// In a battle.
inline constexpr Global<s8[4]> team_scores{0x8015256C};
inline constexpr Global<s8[4][4]> score_matrix{0x80149428};  // what each player has won from each
extern Routine<void(s8 player, s8 other, s32 points)> add_player_slot_byte;

extern Routine<void()> compute_standings;

}
