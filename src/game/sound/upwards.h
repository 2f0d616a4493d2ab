// What sound calls on the floors above it.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> unload_scene;

}
