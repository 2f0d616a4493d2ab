// Runs the screen of the current state, and moves the pictures that lie over the views.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> dispatch_screen;

}
