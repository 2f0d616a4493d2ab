// The cars around each view's own, seen from above.
#pragma once

#include "game/text/elements.h"
#include "game/text/text.h"

namespace game {

extern Routine<UpdateElement> draw_hud_radar;       // its detail is its view
extern Routine<UpdateElement> draw_hud_radar_blip;  // its detail is its car, and from bit 8 on its view

constexpr Text radar_for_more_views{0x80120E34};
inline constexpr Global<f32> radar_scale{0x801248D0},
    mirrored_radar_scale{0x801248CC};  // the part of its size that a foot takes

// The image of a blip has a cell for each player, then others.
constexpr s32 blip_cells = 8, computer_blip = 5;
constexpr s32 own_blip_row = 16;  // on the radar

}
