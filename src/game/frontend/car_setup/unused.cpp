// Routines among those of this screen that do nothing.

#include "game/frontend/screens.h"

namespace game::frontend {

extern Routine<void()> car_setup_noop_1, car_setup_noop_2, car_setup_noop_3, car_setup_noop_4, car_setup_noop_5,
    car_setup_noop_6, car_setup_noop_7, car_setup_noop_8, car_setup_noop_9;

// An empty body takes no argument, changes no state and returns at once, so the order of calls to
// these nine does not matter. Each is bound to an address of its own, so they cannot be merged
// into one.
GAME_ROUTINE(0x80390BB8, void, car_setup_noop_1)() {}
GAME_ROUTINE(0x8039D044, void, car_setup_noop_2)() {}
GAME_ROUTINE(0x8039D04C, void, car_setup_noop_3)() {}
GAME_ROUTINE(0x8039D054, void, car_setup_noop_4)() {}
GAME_ROUTINE(0x8039EF00, void, car_setup_noop_5)() {}
GAME_ROUTINE(0x803A3D9C, void, car_setup_noop_6)() {}
GAME_ROUTINE(0x803A44EC, void, car_setup_noop_7)() {}
GAME_ROUTINE(0x803A44F4, void, car_setup_noop_8)() {}
GAME_ROUTINE(0x803A5350, void, car_setup_noop_9)() {}

}
