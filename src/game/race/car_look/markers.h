// An arrow over each player's car shows it to the others. In a battle it waits at the view's edge for a car that is out of sight.
#pragma once

#include "guest/routine.h"

namespace game {

inline constexpr Global<u32[5]> marker_colours{0x8011B558};  // by player or team, then that of the computer

void give_markers(s16 car);

}
