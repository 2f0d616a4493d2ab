// A burst is a ball of fire that steps through its models. At a car a flash comes with it.
#pragma once

#include "guest/routine.h"

namespace game {

// The target is the index of a car, an s16, or else a point.
extern Routine<void(Ptr<void> target, s32 is_car, f32 scale, s32 with_sound)> spawn_burst_effect;
extern Routine<void()> reset_burst_effects;  // for a new scene

}
