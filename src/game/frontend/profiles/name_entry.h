// The keyboard on which a player names a new profile.
#pragma once

#include "game/frontend/profiles/state.h"

namespace game::frontend::profiles {

extern Routine<void(s32 player)> name_entry_step;

}
