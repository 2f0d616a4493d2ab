// What happens in each frame while a race runs.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> record_start_positions;  // from where the cars' ways are measured
extern Routine<void()> race_mode_update;
extern Routine<void()> setup_race_mode5;  // with each frame on the obstacle course

}
