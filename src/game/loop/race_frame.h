// Leads a race through its stages: loading, countdown, green light, the race itself, its end, the results.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> race_frame;

}
