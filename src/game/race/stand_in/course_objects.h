// The routines that the demonstration's types of objects name.
#pragma once

#include "game/race/course/triggers.h"

namespace game {

extern Routine<TriggerHandler> object_touches_car;
extern Routine<void(SceneObject& object)> run_course_object;

}
