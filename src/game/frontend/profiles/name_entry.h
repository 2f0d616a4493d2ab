// The keyboard on which a player names a new profile.
#pragma once

#include "game/frontend/profiles/state.h"

namespace game::frontend::profiles {

void name_entry_step(s32 player);

}
