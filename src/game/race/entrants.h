// Who takes part in a race against ghosts: the players, whose driving is recorded, and the ghosts that they have chosen.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> load_race_data;

}
