// The screen on which the player moves the picture.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> show_overlay_title_box, close_menu_overlay;

}
