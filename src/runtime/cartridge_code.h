// The game's own code on the player's cartridge. What nobody has written here runs from there: a function is translated when it
// is first called, and kept.
#pragma once

#include "guest/routine.h"

#include <vector>

namespace zarn {

using namespace guest;

// Before a game starts. The image holds the code where the registered sections say.
void use_cartridge_code(std::vector<u8> image);

}
