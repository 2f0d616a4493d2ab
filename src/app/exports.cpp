// What the program offers to mods by name.

#include "guest/exports.h"

#include "app/window.h"
#include "enhancements/frame_rate.h"
#include "settings/settings.h"

#include <algorithm>
#include <string>

namespace dravik {

using namespace guest;

static SDL_Point window_size()
{
    SDL_Point size{};
    SDL_GetWindowSizeInPixels(window, &size.x, &size.y);
    return size;
}

MOD_EXPORT(void, zarn_get_window_resolution, Ptr<s32> width, Ptr<s32> height)
{
    const SDL_Point size = window_size();
    *width = size.x;
    *height = size.y;
}

// Width by height, from what the game itself has.
MOD_EXPORT(f32, zarn_get_target_aspect_ratio, f32 ratio)
{
    if (!picture_fills_window) return ratio;
    const SDL_Point size = window_size();
    return std::max(ratio, f32(size.x) / f32(size.y));
}

MOD_EXPORT(u32, dravik_get_game_frame_rate) { return get_game_frame_rate(); }

}
