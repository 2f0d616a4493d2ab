// An object has one sound at a time: a loop, one while a car holds it, and one when that lets go.
#pragma once

#include "game/race/course/objects.h"

namespace game {

extern Routine<void(SceneObject& object)> trigger_object_sound, play_object_release_sound;
extern Routine<void(SceneObject& object)> update_object_sound;  // in each frame in which no car holds it

}
