// What races go without on a console that has no memory expansion.
#pragma once

#include "game/core/data/heap.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"

namespace game {

// The circuits are the largest tracks, and leave no room for what only looks good.
inline bool track_leaves_room() { return expansion_memory_flag || selected_track >= circuits; }

// A demo race even goes without the things along the road.
inline bool course_has_objects() { return expansion_memory_flag || !is_demo_race(); }

}
