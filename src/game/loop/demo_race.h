// Left alone, the game lets six computer cars race for half a minute, each time on the next track.
#pragma once

#include "game/text/elements.h"

namespace game {

inline constexpr Global<ElementDescriptor> demo_overlay{0x80114128};

extern Routine<void()> run_demo_race_state;
void end_demo_race();  // whoever has asked for the next state

}
