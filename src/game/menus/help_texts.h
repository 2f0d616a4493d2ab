// A line of help across the screen.
#pragma once

#include "game/text/elements.h"

namespace game {

extern Routine<UpdateElement> draw_controls_menu_help;

}
