// Where a car may come back to the track.
#pragma once

#include "game/vehicle/car.h"

namespace game {

// The point of the main route that is nearest to a place. Where laps count, it lies in the car's section.
s32 nearest_allowed_point(const CarRecord& car, const Vec3& place);

}
