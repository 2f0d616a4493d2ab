// How far and how finely the game draws its scenery, and what that may cover.
#pragma once

#include "guest/memory.h"

namespace dravik {

void cull_as_chosen();
void stretch_distances();  // for the time in which a scene is drawn
void restore_distances();

// The physical address of the arrows' picture while they shall be drawn after the scenery, else 0.
u32 pixels_of_late_arrows();

}
