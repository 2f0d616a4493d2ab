// Sounds that a player hears from where they happen, though they don't follow that place.
#pragma once

#include "game/library/vector.h"

namespace game {

// Returns the sound's handle. A computer car hears nothing.
extern Routine<s32(s32 sound, s32 car, const Vec3& place, u8 priority)> start_directional_sound;

}
