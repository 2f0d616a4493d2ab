// Waits for a player. When nobody comes, the game drives by itself.
#pragma once

#include "game/frontend/screens.h"
#include "game/text/elements.h"

namespace game::frontend {

extern Routine<UpdateElement> draw_screen_notice;
constexpr s32 start_footnote_text = 235;

}
