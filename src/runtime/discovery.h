// Finds the player's cartridge image without asking.
#pragma once

#include "runtime/games.h"

namespace zarn {

// Looks where players keep such files, and stores the first image that is the game's. False when there is none.
bool find_rom(const GameEntry& game);

}
