// Routines of this overlay that do nothing.

#include "game/battle/battle.h"

namespace game::battle {

extern Routine<void()> battle_noop_1, battle_noop_2, battle_noop_3, battle_noop_4, battle_noop_5, battle_noop_6, battle_noop_7,
    battle_noop_8, battle_noop_9, battle_noop_10;

GAME_ROUTINE(0x8038A400, void, battle_noop_1)() {}
GAME_ROUTINE(0x8038CB10, void, battle_noop_2)() {}
GAME_ROUTINE(0x8038CB18, void, battle_noop_3)() {}
GAME_ROUTINE(0x8038F560, void, battle_noop_4)() {}
GAME_ROUTINE(0x8038FCD8, void, battle_noop_5)() {}
GAME_ROUTINE(0x80390B00, void, battle_noop_6)() {}
GAME_ROUTINE(0x80390B08, void, battle_noop_7)() {}
GAME_ROUTINE(0x80391640, void, battle_noop_8)() {}
GAME_ROUTINE(0x80391648, void, battle_noop_9)() {}
GAME_ROUTINE(0x803925C8, void, battle_noop_10)() {}

}
