// Routines among those of the race screen that do nothing.

#include "guest/routine.h"

namespace game {

extern Routine<void()> hud_routine_noop_1, hud_routine_noop_2, hud_routine_noop_3, hud_routine_noop_4, hud_routine_noop_5,
    hud_routine_noop_6;

GAME_ROUTINE(0x80103D18, void, hud_routine_noop_1)() {}
GAME_ROUTINE(0x80103D20, void, hud_routine_noop_2)() {}
GAME_ROUTINE(0x801046FC, void, hud_routine_noop_3)() {}
GAME_ROUTINE(0x80105478, void, hud_routine_noop_4)() {}
GAME_ROUTINE(0x80107AEC, void, hud_routine_noop_5)() {}
GAME_ROUTINE(0x80102440, void, hud_routine_noop_6)() {}

}
