// The pause menu of a race, and the ways out of one.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> update_race_flow;  // once a frame, from the countdown to the finish
extern Routine<void()> leave_race;        // for the start screen, or to drive it again when race_restart_flag is set

}
