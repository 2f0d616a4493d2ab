// What the screens call on the floor above them.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> reset_menu_state_tables;  // clears the records that sum up all profiles

}
