// An object has one sound at a time: a loop, one while a car holds it, and one when that lets go.
#pragma once

#include "game/race/course/objects.h"

namespace game {

extern Routine<void(SceneObject& object)> play_object_release_sound;
extern Routine<void(SceneObject& object)> update_object_sound;  // in each frame in which no car holds it

// For any sound with a place. A handle whose sound is over does no harm.
extern Routine<void(s32 sound)> stop_sound_if_valid;
extern Routine<s32(s32 sound)> sound_handle_playing;
extern Routine<void(s32 sound, const Vec3& position, const Vec3& velocity, f32 volume, f32 pitch)> update_sound_locked;

}
