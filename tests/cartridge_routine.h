// Declares a routine that only the cartridge has, after `extern Routine<result(parameters)> name;`. It can be called once its code
// is loaded. Registers behind the name say where the arguments travel, as in GAME_ROUTINE.
#pragma once

#include "guest/routine.h"

#define CARTRIDGE_ROUTINE(address, ...) GUEST_ENTRY(Cartridge, address, nullptr, __VA_ARGS__, 0)
