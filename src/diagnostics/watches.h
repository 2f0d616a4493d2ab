// Two ways to find out who uses a byte of the game's memory. Each takes a thread of its own, once the game runs.
#pragma once

#include "diagnostics/probes.h"

namespace dravik {

// Reports its first six changes, each with the stacks of all threads as they are a moment later.
void watch_changes(u32 address, const Probes& probes);

// Reports each instruction that reads or writes it, once, up to 63 of them. A program has one such watch, and
// its crash handlers must stand before.
void watch_accesses(u32 address);

}
