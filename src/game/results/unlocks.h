// What a race has opened for its players.
#pragma once

#include "game/text/text.h"

namespace game {

inline constexpr Global<u8[4]> shows_unlocks{0x80142694};  // 1 until the player has seen them

// Of series and of the four kinds of parts: the thing, then its kind.
constexpr Text unlock_formats[] = {Text{0x8012062C}, Text{0x80120634}, Text{0x8012063C}, Text{0x80120644}, Text{0x8012064C}};

void remember_unlocks();  // before the race counts
bool have_unlocks_changed(s32 player);
extern Routine<void()> draw_results_unlocks;

}
