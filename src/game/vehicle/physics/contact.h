// Where a car touches the track: the ground under its wheels, and what its body hits.
#pragma once

#include "game/vehicle/car.h"

namespace game {

extern Routine<void(CarRecord& car)> car_polygon_contact;

// The point in the ground's axes, so that y is its height, and those axes.
extern Routine<void(CarRecord& car, const Vec3& point, Vec3& local, Surface& surface, Mat3& frame, s32 wheel)>
    wheel_ground_query;

// Brings a camera to the side of the track's walls on which its target is. Returns 0.
extern Routine<s32(Vec3& point, const Vec3& target)> nudge_point_toward;

}
