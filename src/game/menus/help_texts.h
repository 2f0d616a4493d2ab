// A line of help across the screen.
#pragma once

#include "game/text/elements.h"

namespace game {

inline constexpr Global<u8> help_variant{0x801613E8};
constexpr s32 press_start_text = 32;

void draw_help_line(s16 y, Ptr<u8> text);
extern Routine<UpdateElement> draw_controls_menu_help;

}
