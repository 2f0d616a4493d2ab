// When the game may read what it draws, a workload is drawn at once and copied into the console's memory.
#pragma once

#include "renderer/record/rdram.h"
#include "renderer/record/workload.h"

namespace Vantor {

// The work that this means for the list (limits.h).
u64 costInPlace(const Workload& workload);

// Keeps what the pairs will draw on top of: the game may have put a picture there that the GPU has never seen.
void copyBackgrounds(const Rdram& rdram, Workload& workload, u32 firstPair, u32 endPair);

}
