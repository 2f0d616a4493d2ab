// Formatted output. It knows most of what C's knows, with rules of its own for signs, zeros and rounding.
#pragma once

#include "guest/routine.h"

namespace game {

// Both return the length of what they have written.
extern Routine<s32(Ptr<u8> destination, Ptr<u8> format, ...)> game_sprintf;
extern Routine<s32(Ptr<u8> destination, Ptr<u8> format, Ptr<u32> values)> game_format_core;

}
