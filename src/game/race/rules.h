// The settings become the rules of the race.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> setup_players;

}
