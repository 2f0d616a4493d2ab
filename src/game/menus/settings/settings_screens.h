// The screens that both the front end and the pause menu lead to.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> run_settings_screen, run_sound_screen, screen_position_menu_update;

}
