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
    GAP(0x08, 0x0C)
    f32 angle_across, angle_upwards;  // of the whole view, in radians
    ViewportRectangle own_rectangle;
    GAP(0x1C, 0x24)
    f32 half_width, half_height, centre_x, centre_y;
    GAP(0x34, 0x3C)
    f32 range;                          // beyond it nothing is seen
    Small<u16> fog_near, fog_far;       // where it begins and is full, in thousandths of depth
    Small<u8> red, green, blue, alpha;  // of the fog
};
static_assert(sizeof(Viewport) == 72);

inline constexpr Global<Viewport[4]> viewports{0x8017A510};
inline constexpr Global<u8> viewport_count{0x80146204};

inline constexpr Global<u32> background_colour{0x80124FC8};  // of two pixels; each picture begins with it
extern Routine<void(u16 colour)> set_fill_color16;

enum class ViewLayout : u8 { One, Stacked, Quarters };
inline constexpr Global<ViewLayout> view_layout{0x8017A63C};
inline constexpr Global<f32> projection_angle{0x80154188};  // across a view of the race, in degrees
extern Routine<ViewLayout(s32)> setup_race_viewports;       // for the number of views
extern Routine<void(s32 views)> setup_menu_viewports;
extern Routine<void()> reset_projection;  // to one view of the whole screen

// The colour of the fog also stands behind the scene.
extern Routine<void(u16 fog_near, u16 fog_far, u8 red, u8 green, u8 blue, u8 alpha, s32 view)> set_viewport_params;
extern Routine<void(u16& fog_near, u16& fog_far, u8& red, u8& green, u8& blue, u8& alpha, s32 view)> get_viewport_params;

// What a new scene begins with. Nothing here reads them.
inline constexpr Global<f32> scene_scale{0x801613B8};
extern Routine<void()> reset_scene_table_cursor;

}
