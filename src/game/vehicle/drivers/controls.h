// What the players do with their controllers becomes what the drivers do with their cars.
#pragma once

#include "guest/routine.h"

namespace game {

// Controls come in steps, so that a recorded race needs few bits for them.
constexpr f32 steering_steps = 127.0f, pedal_steps = 15.0f;

inline s32 rounded(f32 value) { return truncate(value + (value < 0 ? -0.5f : 0.5f)); }

extern Routine<void()> apply_player_inputs;

}
