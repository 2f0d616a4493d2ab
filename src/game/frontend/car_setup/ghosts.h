// Against whom a ghost race is driven. The ghosts have the places of the cars behind the player's.
#pragma once

#include "game/frontend/car_setup/state.h"
#include "game/saves/ghost_files.h"

namespace game::frontend::car_setup {

using Ghost = GhostReference;

constexpr s32 most_ghosts = most_entrants - 1;
inline constexpr Global<u8> ghost_count{0x803BA00C};  // of those that can be chosen

inline Ghost& ghost_of(Option option) { return car_ghosts[1 + option - FirstGhost]; }

void check_ghosts();  // first in each frame: forgets those whose paks are gone
extern Routine<void()> pick_ghost_opponents;
extern Routine<Ghost(Ghost ghost, s8 step)> step_ghost_choice;  // null beyond the last and before the first
void close_ghosts();                                            // when the screen is left

}
