// Which of the game's memory belongs to the race that runs.
#pragma once

#include "game/core/data/heap.h"

#include <vector>

namespace dravik {

// The main data, and of the heap what a race changes. None of it moves until the race is over.
std::vector<game::MemoryRange> race_memory();

// What may lie amid that and goes on all the same: sound, paks, controllers, the frame, fonts, settings, queues.
std::vector<game::MemoryRange> live_memory();

}
