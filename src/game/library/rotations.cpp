#include "game/library/rotations.h"

namespace game {

static void turn(Vec3& one, Vec3& other, f32 sine, f32 cosine)
{
    const Vec3 old = one;
    one = old * cosine - other * sine;
    other = old * sine + other * cosine;
}

GAME_ROUTINE(0x800ACFF8, void, mat3_rotate_x_sincos)(f32 sine, f32 cosine, Mat3& matrix)
{
    turn(matrix.up, matrix.forward, sine, cosine);
}

GAME_ROUTINE(0x800C40E8, void, mat3_rotate_y_sincos)(f32 sine, f32 cosine, Mat3& matrix)
{
    turn(matrix.forward, matrix.right, sine, cosine);
}

GAME_ROUTINE(0x800AD090, void, mat3_rotate_z_sincos)(f32 sine, f32 cosine, Mat3& matrix)
{
    turn(matrix.right, matrix.up, sine, cosine);
}

}
