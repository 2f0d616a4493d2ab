// Texts on their way between a mod's code and the program, for the functions that mods import (MOD_EXPORT in guest/exports.h).
#pragma once

#include "guest/memory.h"

#include <string>

namespace zarn::mods {

// Up to its zero, or the end of the memory. An address outside the memory, like null, gives an empty one.
std::string read_text(guest::Ptr<u8> text);

// A copy with a zero on the heap for mods, which the mod frees. Null without room.
guest::Ptr<u8> hand_out_text(std::string_view text);

}
