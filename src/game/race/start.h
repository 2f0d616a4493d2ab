// What has been chosen becomes a race that is ready to run.
#pragma once

#include "game/vehicle/car.h"

namespace game {

// Red, green, blue behind the scene. Each track has a row; an option that players earn chooses one of the further rows.
inline constexpr Global<u8[][3]> backdrop_colours{0x80114658};
inline constexpr Global<u8> backdrop_row{0x801427A0};

// Is called in each frame until it tells that the race stands. With `cancel` it only forgets a start that has begun.
extern Routine<s32(s32 with_hud, s32 cancel)> start_race;

extern Routine<void()> start_active_cars;  // lets them be seen

}
