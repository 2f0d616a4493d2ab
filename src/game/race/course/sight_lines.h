// Which players of a battle can see each other.
#pragma once

#include "guest/routine.h"

namespace game {

inline constexpr Global<u8[4][4]> sight_is_blocked{0x801613C0};

extern Routine<void()> update_player_line_of_sight;

}
