// What lies flat on the screen: rectangles, images, texts. All of it goes to the screen's list, over the scene.
#pragma once

#include "guest/routine.h"

namespace game {

struct HudElement;

// Its place in the picture, and which part of its image is shown.
struct FlatElement {
    Ptr<void> colour;  // of four bytes; or the HudElement of an element that draws itself
    Ptr<void> image;   // or the routine that draws it
    Small<s16> image_handle, x, y, depth, width, height;
    Small<u8> alpha, flags, state;
    GAP(0x17, 0x18)
    Small<s16> top, left, bottom, right;
};
static_assert(sizeof(FlatElement) == 32);

enum ElementFlag : u8 { MirroredX = 0x04, MirroredY = 0x08, DrawsItself = 0x80 };
// A depth for texts whose panel is opened later than they are. The stand-in draws such elements after all others.
constexpr s32 drawn_last = 1;

enum ElementState : u8 { Drawn, Hidden, Free };

inline constexpr Global<FlatElement[200]> flat_elements{0x80140BF0};
inline constexpr Global<s32> flat_element_count{0x801613AC};  // one more than the highest place in use

// How the next parts are drawn.
enum FlatState : u32 { UsesDepth = 0x10, UsesAlpha = 0x20 };
inline constexpr Global<u32> render_state{0x8014A248};
constexpr u32 unknown_state = 0xFFFFFFFF;  // after someone else has drawn
constexpr u16 nearest_flat_depth = 16;
extern Routine<void(u32 bits)> rdp_state_set_bits, rdp_state_clear_bits;
extern Routine<void(u16 depth)> dl_set_prim_depth;
extern Routine<void(s32 alpha)> draw2d_apply_alpha;
extern Routine<void(s16 left, s16 top, s16 right, s16 bottom)> set_2d_scissor;
inline constexpr Global<Ptr<u32>> set_up_colour{0x8012E6D0};  // clear it when the colour has changed
extern Routine<void(Ptr<u32> colour, s32 format, s32 pixel_size, s32)> rdp_set_combine_mode;

// Loads an image of at most 4 KiB, then draws parts of it, a texel for each pixel. The last column and line belong to them.
extern Routine<void(Ptr<void> pixels, s32 format, s32 pixel_size, s32 width, s32 height, s32, s32, s32 right, s32 bottom, s32,
                    s32)>
    draw_sprite;
extern Routine<void(s32 left, s32 top, s32 right, s32 bottom, s32 s, s32 t)> draw_textured_rect;

extern Routine<void(s32)> draw_frame;

}
