// The wheels that one sees: they roll, steer and follow their springs.
#pragma once

#include "game/vehicle/player.h"

namespace game {

extern Routine<void(GameObject& wheel, s16 active)> wheel_node_callback;

extern Routine<void(Mat3& matrix, const Vec3& angles)> mat3_from_euler;

}
