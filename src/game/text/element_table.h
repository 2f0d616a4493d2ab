// The table from which the elements on the screen are drawn.
#pragma once

#include "game/text/elements.h"

namespace game {

extern Routine<void(HudElement& element)> register_2d_element;
extern Routine<s32(u16 image, Ptr<void> picture, Ptr<void> colour, s16 x, s16 y, s16 width, s16 height)> alloc_2d_element;
extern Routine<void(s32 place)> free_2d_element;

// Registers the element only when this changes it, and returns whether it is hidden.
extern Routine<s32(HudElement& element, s8 hidden)> set_2d_element_variant;
inline bool set_hidden(HudElement& element, bool hidden) { return set_2d_element_variant(element, hidden); }

extern Routine<UpdateElement> hud_check_rumble_paks;  // hides its element while every player has one

}
