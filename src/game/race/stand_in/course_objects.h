// The routines that the demonstration's types of objects name.
#pragma once

#include "game/race/course/triggers.h"

namespace game {

// An item is known by the slot of its model.
enum Item : s16 { first_item = 350, item_repair = 353, item_translucency, item_shield = 359, last_item };

extern Routine<TriggerHandler> object_touches_car;
extern Routine<void(SceneObject& object)> run_course_object;

}
