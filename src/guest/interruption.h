// Translated code looks here in each round of a loop, and lets other threads run when the flag is set.
#pragma once

#include "guest/memory.h"

#include <atomic>

namespace guest {

// The place lies just before game address 0, from which such code counts, and out of the game's reach.
constexpr s32 interruption_place = -64;

// Once the memory is started.
inline std::atomic<bool>& interruption()
{
    return *reinterpret_cast<std::atomic<bool>*>(memory - memory_start + interruption_place);
}

}
