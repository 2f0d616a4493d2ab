// What the race screen calls on the floors above it.
#pragma once

#include "guest/routine.h"

namespace game::battle {

extern Routine<void()> setup_mode46_hud, close_mode_panels;  // what arenas show in place of a circuit's items

}
