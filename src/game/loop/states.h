// What happens when the game enters a state, and when it leaves one.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> update_game_mode;  // enters the requested state

}
