// A repair, a shield and translucency appear on an arena's spawn points, one of each at a time.
#pragma once

#include "game/battle/battle.h"

namespace game::battle {

// Once a frame: for the repair, for the shield, and the third.
extern Routine<void()> update_pickup_spawner_4, update_pickup_spawner_3;
void update_translucency_spawner();

Ptr<void> pickup_spawn_entries();  // a block of the heap, during a battle

}
