// Flat pictures in the world, with four corners.
#pragma once

#include "guest/routine.h"

namespace game {

struct QuadVertex {
    f32 x, y, z;
    Small<s16> s, t;  // in 32nds of a texel
    u32 colour;
};

struct SpriteQuad {
    Small<s16> vertex_count;
    Small<u16> flags, image;
    Small<s16> depth;
    QuadVertex vertices[4];
};
static_assert(sizeof(SpriteQuad) == 88);

inline constexpr Global<s32> sprite_quad_count{0x801613B4};  // one more than the highest place in use

}
