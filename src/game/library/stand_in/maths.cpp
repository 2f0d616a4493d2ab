// The rest of the game's maths. The arcsine's twin has a polynomial of its own, so its last bits differ.

#include "game/library/maths.h"

namespace game {

GAME_STAND_IN(0x8009C3F8, f32, fast_asinf, f16, a0)(f32 value, s32 arccosine)
{
    const f32 other_side = game_sqrtf(std::max(1 - value * value, 0.0f));
    return arccosine ? fast_atan2f(other_side, value) : fast_atan2f(value, other_side);
}

GAME_STAND_IN(0x800CFDEC, void, table_lerp)
(Ptr<f32> first, Ptr<f32> second, s16 count, f32 first_x, f32 second_x, f32 x, Ptr<f32> result)
{
    const f32 part = second_x == first_x ? 0 : (x - first_x) / (second_x - first_x);
    for (s32 i = 0; i < count; ++i) result[i] = first[i] + (second[i] - first[i]) * part;
}

}
