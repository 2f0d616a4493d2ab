// What the player's choice comes to for one picture of the game.
#pragma once

#include "renderer/draw/draw_settings.h"
#include "renderer/present/user_configuration.h"
#include "renderer/record/framebuffers/vi.h"

namespace Vantor {

// The window and the display that it is on. 0 for what isn't known.
struct DisplaySize {
    u32 width = 0, height = 0;
    u32 refreshRate = 0;
};

// `shown` is what the console's video interface shows, and how wide its pixels are. A frame that fills the window has its HUD
// at the window's edges, wherever the player wants that of others, unless it shall stay where the console has it.
DrawSettings computeDrawSettings(const UserConfiguration& user, const DisplaySize& display, VI::Size shown, float pixelAspect,
                                 bool fillsWindow = false);

// Frames a second; 0 for as many as the game makes, and for no cap.
u32 computeDisplayRate(const UserConfiguration& user, u32 refreshRate, u32 cap = 0);

}
