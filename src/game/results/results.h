// What follows a race: its results, then the menu that leads to the next one. Each runs once a frame while its state lasts.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> update_results, run_race_menu_state;

}
