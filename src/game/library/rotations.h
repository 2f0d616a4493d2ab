// Turning a matrix about its own axes. A positive angle lifts the nose, turns it to the left, or lowers the right side.
#pragma once

#include "game/library/vector.h"

namespace game {

extern Routine<void(f32 sine, f32 cosine, Mat3& matrix)> mat3_rotate_x_sincos, mat3_rotate_y_sincos, mat3_rotate_z_sincos;
extern Routine<void(f32 angle, Mat3& matrix)> mat3_rotate_x, mat3_rotate_y, mat3_rotate_z;

// Despite its name this one turns each row about the y axis of the world.
extern Routine<void(f32 angle, Mat3& matrix)> mat3_rotate_y_local;

}
