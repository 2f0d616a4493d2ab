// Draws the scene, once for each view: the sky, the nodes in the order of their tree, the quads.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> draw_scene;

}
