// Sparks fly where a car scrapes along a wall or the ground.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void(s16 car)> setup_car_node_slots;

}
