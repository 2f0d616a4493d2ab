// The pause menu of a race, and the ways out of one.
#pragma once

#include "game/results/upwards.h"

namespace game {

extern Routine<void()> update_race_flow;  // once a frame, from the countdown to the finish

}
