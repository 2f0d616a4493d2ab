// While the game drives by itself, it tells how it is played: one hint after the other, each in some corner.
#pragma once

#include "game/text/elements.h"
#include "game/text/text.h"

namespace game {

constexpr s32 hint_count = 13;
constexpr s32 hint_titles = 0;                                                   // a group of texts
inline constexpr Global<Text[hint_count][11]> demo_hint_line_table{0x80114A0C};  // each row ends with a null
inline constexpr Global<s32> demo_hints_enabled{0x80138660};

void start_hints();
void update_hints();  // with each frame
extern Routine<UpdateElement> draw_hud_demo_hint;

}
