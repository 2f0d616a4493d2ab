// A wheel that slides draws a mark. It grows while the wheel keeps its line; then it fades, and the next one begins.
#pragma once

#include "game/scene/upwards.h"

namespace game {

// Lets those of a car grow. The scene lets all fade, and clears them.
extern Routine<void(s16 car)> update_skid_marks;

}
