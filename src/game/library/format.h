// Formatted output. It knows most of what C's knows, with rules of its own for signs, zeros and rounding.
#pragma once

#include "guest/routine.h"

namespace game {

// All return the length of what they have written.
extern Routine<s32(Ptr<u8> destination, Ptr<u8> format, ...)> game_sprintf;
extern Routine<s32(Ptr<u8> destination, Ptr<u8> format, Ptr<u32> values)> game_format_core;

// The same for room of a known size: what no longer fits is left out.
s32 format_within(u32 room, Ptr<u8> destination, Ptr<u8> format, Ptr<u32> values);

}
