// The C library that the game was linked with.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<Ptr<void>(Ptr<void> start, u8 value, u32 size)> game_memset;
extern Routine<s32(Ptr<u8> one, Ptr<u8> other)> game_strcmp;

}
