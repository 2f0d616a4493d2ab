// What keeps a car in hand beyond its tyres and springs.
#pragma once

#include "game/vehicle/car.h"

namespace game {

void steady(CarRecord& car);  // once its wheels have found the ground

}
