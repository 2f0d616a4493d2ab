// The code of the front end, and that of the two battle modes. They take turns at one place in memory.
#pragma once

#include "guest/routine.h"

namespace game {

// Each does nothing when it is already so. Whoever loads one has unloaded the other.
extern Routine<void()> frontend_overlay_load, frontend_overlay_unload;
extern Routine<void()> mode_overlay_load, mode_overlay_unload;

// Behind the code of the battle modes lie their tables and variables.
constexpr Ptr<void> mode_overlay_data{0x80393B40}, mode_overlay_end{0x8039B440};

}
