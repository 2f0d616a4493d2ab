// How the views of the players share the screen.
#pragma once

#include "guest/routine.h"

namespace game {

struct ViewportRectangle {
    Small<u16> left, top, right, bottom;  // in pixels; the last ones belong to it
};

struct Viewport {
    GAP(0x00, 0x04)
    Ptr<ViewportRectangle> rectangle;
    GAP(0x08, 0x14)
    ViewportRectangle own_rectangle;
    GAP(0x1C, 0x24)
    f32 half_width, half_height, centre_x, centre_y;
    GAP(0x34, 0x40)
    Small<s16> far_depth, near_depth;
    Small<u8> red, green, blue, alpha;
};
static_assert(sizeof(Viewport) == 72);

inline constexpr Global<Viewport[4]> viewports{0x8017A510};
inline constexpr Global<u8> viewport_count{0x80146204};

inline constexpr Global<u32> background_colour{0x80124FC8};  // of two pixels; each picture begins with it

enum class ViewLayout : u8 { One, Stacked, Quarters };
extern Routine<ViewLayout(s32)> setup_race_viewports;  // for the number of views
extern Routine<void()> reset_projection;               // to one view of the whole screen

// Behind the scene stands the colour.
extern Routine<void(s16 far_depth, s16 near_depth, u8 red, u8 green, u8 blue, u8 alpha, s32 view)> set_viewport_params;

}
