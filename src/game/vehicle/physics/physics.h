// One tick of a car: controls, drivetrain, wheels and body, and what it came through.
#pragma once

#include "game/vehicle/car.h"

namespace game {

extern Routine<void(CarRecord& car)> car_physics_step;

}
