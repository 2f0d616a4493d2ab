// Waits for a player. When nobody comes, the game drives by itself.
#pragma once

#include "game/frontend/screens.h"
#include "game/text/elements.h"

namespace game::frontend {

inline constexpr Global<ElementGroup> start_screen_group{0x803B6AE8};
extern Routine<UpdateElement> draw_screen_notice;
constexpr s32 start_footnote_text = 235;

}
