// Where the views lie. Of what their twins write, the game's other routines read the rectangle, the size and the centre.

#include "game/core/race_rules.h"
#include "game/core/screen.h"
#include "game/scene/viewports.h"

namespace game {

constexpr Global<ViewLayout> view_layout{0x8017A63C};

static void place(Viewport& viewport, s32 left, s32 top, s32 width, s32 height)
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
}

GAME_STAND_IN(0x800A5A40, void, reset_projection)()
{
    viewport_count = 1;
    place(viewports[0], 0, 0, picture_width, picture_height);
}

// Two views lie one above the other and leave the right quarter of the screen blank. Three and four have a quarter each.
GAME_STAND_IN(0x800A6BE4, ViewLayout, setup_race_viewports)(s32)
{
    const s32 half_height = picture_height / 2;
    if (view_count <= 1) {
        view_layout = ViewLayout::One;
        reset_projection();
        return view_layout;
    }
    view_layout = view_count == 2 ? ViewLayout::Stacked : ViewLayout::Quarters;
    const s32 columns = view_count == 2 ? 1 : 2;
    const s32 width = view_count == 2 ? 3 * picture_width / 4 : picture_width / 2;
    viewport_count = view_count;
    for (s32 i = 0; i < view_count; ++i)
        place(viewports[i], i % columns * width, i / columns * half_height, width, half_height);
    return view_layout;
}

GAME_STAND_IN(0x800A7480, void, set_viewport_params)
(s16 far_depth, s16 near_depth, u8 red, u8 green, u8 blue, u8 alpha, s32 view)
{
    Viewport& viewport = viewports[view];
    viewport.far_depth = far_depth;
    viewport.near_depth = near_depth;
    viewport.red = red;
    viewport.green = green;
    viewport.blue = blue;
    viewport.alpha = alpha;
}

}
