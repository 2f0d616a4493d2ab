// The wheels that one sees: they roll, steer and follow their springs.
#pragma once

#include "game/vehicle/player.h"

namespace game {

// By type. The first row is for computer cars, then comes one for each player.
inline constexpr Global<f32[5][car_types]> front_wheel_sizes{0x801112DC}, rear_wheel_sizes{0x801113E0};

extern Routine<void(GameObject& wheel, s16 active)> wheel_node_callback;

extern Routine<void(Mat3& matrix, const Vec3& angles)> mat3_from_euler;

}
