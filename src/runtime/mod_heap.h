// Game memory for mods and the port. It lies behind the game's own memory and the mods' code.
// Any request takes constant time: free blocks stand in bins by their size, and a block's size is a power of two.
#pragma once

#include "guest/routine.h"

namespace zarn {

using namespace guest;

// Makes an empty heap of the memory from an address on.
void init_heap(u32 address);

// Null without room.
Ptr<void> alloc(u32 size);
void free(Ptr<void> data);

}
