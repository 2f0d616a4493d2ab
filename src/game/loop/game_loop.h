// What the game does in each frame.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<bool()> game_frame;  // returns whether it drew a picture
extern Routine<void()> update_race_flow;
void draw_scene_between_hooks();

}
