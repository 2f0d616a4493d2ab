// Where the branches of a track leave other routes and come back to them.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> link_track_branches;

}
