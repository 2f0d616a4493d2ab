// What a finished race adds to the records.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> update_mode_records;  // of each player, and those of all

}
