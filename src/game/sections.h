// Where the game's code stands on the cartridge and in memory.
#pragma once

#include "guest/table.h"

#include <span>
#include <vector>

namespace game {

void register_sections();

// Whoever inflates a packed block tells it here, so that the routines in it can be called. Other data are no code and do nothing.
void load_code_block(u32 cartridge_address, Ptr<void> destination);

// Whether the packed code is where this version of the game has it. Nothing else is asked: an image that is wrongly refused is
// the worst that can happen to its player.
bool is_game_cartridge(std::span<const u8> cartridge);

// The cartridge with the packed code inflated behind its end, where the sections name it. Empty when it can't be inflated.
std::vector<u8> decompress_game_code(std::span<const u8> cartridge);

}
