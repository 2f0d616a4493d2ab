// How the screen begins and ends, and what the players' buttons do on it.
#pragma once

#include "game/frontend/car_setup/state.h"

namespace game::frontend::car_setup {

inline constexpr Global<ElementDescriptor[38]> element_descriptors{0x803B2AB8};

}
