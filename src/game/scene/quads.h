// Flat pictures in the world, with four corners.
#pragma once

#include "game/library/vector.h"

namespace game {

struct QuadVertex {
    Vec3 position;    // in 16ths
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

// In a quad's flags, above a bit for each view that shows it.
constexpr u16 quad_at_camera = 0x10;  // its corners are in the camera's axes
constexpr u16 quad_before_all = 0x40;
constexpr u16 quad_is_lettering = 0x80;  // it can be read in a mirrored world too
constexpr u16 quad_textured = 0x400;
constexpr u16 quad_has_depth = 0x2000;
constexpr u16 quad_flat = 0x4000;  // new corners come in 16ths, and keep their z
constexpr u16 quad_hidden = 0x8000;

inline constexpr Global<SpriteQuad[200]> sprite_quads{0x8015B268};
inline constexpr Global<s32> sprite_quad_count{0x801613B4};  // one more than the highest place in use

// Null when none is free.
extern Routine<Ptr<SpriteQuad>(s32 count, Ptr<Vec3> corners, u16 image, Ptr<u32> colour, u16 flags, s32 textured)>
    sprite_quad_alloc;
extern Routine<void(SpriteQuad& quad)> sprite_quad_free, sprite_quad_hide, sprite_quad_show;
extern Routine<void(SpriteQuad& quad, u16 flags)> sprite_quad_set_flags, sprite_quad_clear_flags;

// What is 0 or null stays as it is.
extern Routine<void(SpriteQuad& quad, s32 count, Ptr<Vec3> corners, u16 image, Ptr<u32> colour, u16 flags, s32 textured)>
    sprite_quad_update;

// Sparks in six steps, then these.
inline constexpr Global<u16[10]> effect_images{0x80161368};
constexpr s32 shadow_image = 6, marker_image = 7, skid_mark_image = 8, sheen_image = 9;

}
