/*
 * Resets the scene table, sets the colour behind the picture, and resizes the views in their
 * records.
 */
#include "game/scene/viewports.h"

#include "game/core/upwards.h"

namespace game {

constexpr Global<u16> scene_table_cursor{0x80140618};
constexpr Global<Ptr<void>> scene_table{0x801406B8};
constexpr Ptr<void> scene_table_start{0x8011EA18};

GAME_ROUTINE(0x800A54FC, void, reset_scene_table_cursor)()
{
    scene_table_cursor = 0;
    scene_table = scene_table_start;
}

// The console fills two pixels of 16 bits at a time.
GAME_ROUTINE(0x800A5560, void, set_fill_color16)(u16 colour) { background_colour = u32(colour) << 16 | colour; }

// Works on what the records hold now, so calls multiply: 0.5 twice leaves a quarter.
GAME_ROUTINE(0x800A7508, void, rescale_viewports)(f32 x, f32 y)
{
    // Edges are whole pixels, so 239 halved becomes 119. The halves and centres below keep their
    // fractions.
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
