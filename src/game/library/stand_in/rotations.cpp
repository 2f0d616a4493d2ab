// Turning by an angle. Their twins leave a matrix alone for the same small angles.

#include "game/library/rotations.h"

#include "game/library/maths.h"

namespace game {

constexpr Global<f32> lowest_idle_angle{0x801239D8}, highest_idle_angle{0x801239DC};

static bool turns(f32 angle) { return angle < lowest_idle_angle || angle > highest_idle_angle; }

GAME_STAND_IN(0x80090F44, void, mat3_rotate_x)(f32 angle, Mat3& matrix)
{
    if (turns(angle)) mat3_rotate_x_sincos(game_sinf(angle), game_cosf(angle), matrix);
}

GAME_STAND_IN(0x80090E9C, void, mat3_rotate_y)(f32 angle, Mat3& matrix)
{
    if (turns(angle)) mat3_rotate_y_sincos(game_sinf(angle), game_cosf(angle), matrix);
}

GAME_STAND_IN(0x8009EA68, void, mat3_rotate_z)(f32 angle, Mat3& matrix)
{
    if (turns(angle)) mat3_rotate_z_sincos(game_sinf(angle), game_cosf(angle), matrix);
}

GAME_STAND_IN(0x8009EB10, void, mat3_rotate_y_local)(f32 angle, Mat3& matrix)
{
    if (!turns(angle)) return;
    const f32 sine = game_sinf(angle), cosine = game_cosf(angle);
    for (Vec3* const row : {&matrix.right, &matrix.up, &matrix.forward})
        *row = {row->x * cosine - row->z * sine, row->y, row->x * sine + row->z * cosine};
}

}
