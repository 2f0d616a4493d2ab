// Where the game's code stands on the cartridge and in memory.
#pragma once

#include "guest/table.h"

namespace game {

// Of the packed blocks, which the cartridge holds inflated behind its end.
constexpr u32 main_code_rom = 0x1000000, front_end_code_rom = 0x10A0000, battle_code_rom = 0x10D0000;

void register_sections();

}
