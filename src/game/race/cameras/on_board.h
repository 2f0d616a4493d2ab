// The cameras that ride in a car: on its bumper, and in its cockpit. They move a camera that stands in the car's middle.
#pragma once

#include "game/vehicle/player.h"

namespace game {

void place_on_bumper(PlayerRecord& player, NodeTransform& camera);
void place_in_cockpit(PlayerRecord& player, NodeTransform& camera);

extern Routine<void(s32 view)> clear_view_aux_vector;  // the driver's head sits still again

}
