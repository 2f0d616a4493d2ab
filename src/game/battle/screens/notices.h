// A point flies from the view of who was wrecked to the score of who did it, and counts when it lands.
#pragma once

#include "game/battle/battle.h"
#include "game/hud/layout.h"
#include "game/text/text.h"

namespace game::battle {

inline constexpr Global<ViewPlaces> score_places{0x803940D0};

constexpr Text fault_notice{0x80394AF4}, point_notice{0x80394AF8};
constexpr s32 own_fault_text = 27, wrecked_by_text = 28;

void clear_notices();
void draw_notices();  // and moves them on

}
