// What the results call on the floors above them.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> leave_race;  // for the start screen, or to drive it again when race_restart_flag is set
extern Routine<void(u16 colour)> clear_frame_buffer_dl;

}
