// What the cartridge's own code does in each frame for things that the demonstration doesn't have.

#include "game/race/snapshot.h"
#include "game/race/update.h"

namespace game {

// Here a car ends its blinking by itself, in its ticks.
GAME_STAND_IN(0x800CFCA8, void, cars_update_state_counters)() {}

GAME_STAND_IN(0x800D169C, void, setup_race_mode5)() {}

}
