// Where the views lie. Of what their twins write, the game's other routines read the rectangle, sizes and angles.

#include "game/core/devices/screen.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/scene/viewports.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace game {

constexpr f32 first_range = 1000;

// The lens is that for a view of the given width: a wider one shows more.
static void place(Viewport& viewport, s32 left, s32 top, s32 width, s32 height, s32 lens_width)
{
    ViewportRectangle& rectangle = viewport.own_rectangle;
    rectangle.left = left;
    rectangle.top = top;
    rectangle.right = left + width - 1;
    rectangle.bottom = top + height - 1;
    viewport.rectangle = address_of(rectangle);
    viewport.half_width = f32(width) / 2;
    viewport.half_height = f32(height) / 2;
    viewport.centre_x = f32(left) + viewport.half_width;
    viewport.centre_y = f32(top) + viewport.half_height;

    const f32 focal_length = f32(lens_width) / 2 / std::tan(projection_angle * std::numbers::pi_v<f32> / 360);
    viewport.angle_across = 2 * std::atan(viewport.half_width / focal_length);
    viewport.angle_upwards = 2 * std::atan(viewport.half_height / focal_length);
}

// Two views lie one above the other. Three and four have a quarter each.
static void split(s32 views, s32 width_of_two, s32 lens_width_of_two)
{
    if (views <= 1) return reset_projection();
    const bool two = views == 2;
    const s32 columns = two ? 1 : 2, width = two ? width_of_two : picture_width / 2, height = picture_height / 2;
    viewport_count = std::min<s32>(views, viewports.size());
    for (s32 i = 0; i < viewport_count; ++i)
        place(viewports[i], i % columns * width, i / columns * height, width, height, two ? lens_width_of_two : width);
}

GAME_STAND_IN(0x800A5A40, void, reset_projection)()
{
    viewport_count = 1;
    place(viewports[0], 0, 0, picture_width, picture_height, picture_width);
}

GAME_STAND_IN(0x800A6404, void, setup_menu_viewports)(s32 views)
{
    view_layout = ViewLayout::One;  // no lines run between them
    split(views, picture_width, picture_width / 2);
}

// The lines between the views are drawn first, and take a pixel from either side.
static void spare_separators(ViewportRectangle& edges)
{
    if (edges.top > 0) edges.top += 1;
    else edges.bottom -= 1;
    if (edges.left > 0) edges.left += 1;
    else if (view_count > 2) edges.right -= 1;
}

// Two views of a race leave the right quarter of the screen to the map.
GAME_STAND_IN(0x800A6BE4, ViewLayout, setup_race_viewports)(s32)
{
    if (state_flags & front_end_states) {
        setup_menu_viewports(view_count);
    } else {
        view_layout = view_count <= 1 ? ViewLayout::One : view_count == 2 ? ViewLayout::Stacked : ViewLayout::Quarters;
        split(view_count, 3 * picture_width / 4, 3 * picture_width / 4);
        for (s32 i = 0; view_count > 1 && i < viewport_count; ++i) spare_separators(viewports[i].own_rectangle);
    }
    return view_layout;
}

GAME_STAND_IN(0x800A7480, void, set_viewport_params)
(u16 fog_near, u16 fog_far, u8 red, u8 green, u8 blue, u8 alpha, s32 view)
{
    Viewport& viewport = viewports[view];
    viewport.range = first_range;
    viewport.fog_near = fog_near;
    viewport.fog_far = fog_far;
    viewport.red = red;
    viewport.green = green;
    viewport.blue = blue;
    viewport.alpha = alpha;
    set_fill_color16(red >> 3 << 11 | green >> 3 << 6 | blue >> 3 << 1 | 1);
}

GAME_STAND_IN(0x800A7428, void, get_viewport_params)
(u16& fog_near, u16& fog_far, u8& red, u8& green, u8& blue, u8& alpha, s32 view)
{
    const Viewport& viewport = viewports[view];
    fog_near = viewport.fog_near;
    fog_far = viewport.fog_far;
    red = viewport.red;
    green = viewport.green;
    blue = viewport.blue;
    alpha = viewport.alpha;
}

}
