// How often the game draws, as the player chose it.
#pragma once

#include "guest/memory.h"

namespace dravik {

u32 get_game_frame_rate();  // in force now
u32 get_retrace_rate();     // the retraces follow a game that draws more often than the console could

void pace_the_game();  // from the next game on

}
