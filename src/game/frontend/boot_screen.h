// The title picture, with which the game begins, and the small print on it.
#pragma once

#include "game/frontend/screens.h"
#include "game/text/elements.h"
#include "game/text/text.h"

namespace game::frontend {

constexpr s32 expansion_text = 230, notice_text = 234;
constexpr Text version_format{0x803B87E8};

extern Routine<UpdateElement> draw_notice_panel;

}
