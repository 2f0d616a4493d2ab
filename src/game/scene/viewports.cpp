#include "game/scene/viewports.h"

#include "game/core/upwards.h"

namespace game {

GAME_ROUTINE(0x800A7508, void, rescale_viewports)(f32 x, f32 y)
{
    const auto scale = [](Small<u16>& edge, f32 factor) { edge = truncate(factor * f32(edge)); };
    for (s32 i = 0; i < viewport_count; ++i) {
        Viewport& viewport = viewports[i];
        scale(viewport.rectangle->left, x);
        scale(viewport.rectangle->right, x);
        scale(viewport.rectangle->top, y);
        scale(viewport.rectangle->bottom, y);
        viewport.half_width *= x, viewport.centre_x *= x;
        viewport.half_height *= y, viewport.centre_y *= y;
    }
}

}
