// Finds the player's cartridge image without asking.
#pragma once

#include "runtime/games.h"

namespace zarn {

// Looks where players keep such files, and stores the first image that is the game's. It may take minutes, so it runs beside
// everything else until it is told to stop. False when it found none.
bool find_rom(const GameEntry& game, const std::stop_token& stop = {});

}
