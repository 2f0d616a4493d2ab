// Builds and removes what arenas show in place of a circuit's instruments.
#pragma once

#include "game/battle/battle.h"
#include "game/text/elements.h"

namespace game::battle {

inline constexpr Global<ElementDescriptor[17]> trick_descriptors{0x80393B84};
inline constexpr Global<ElementDescriptor[10]> battle_descriptors{0x80393DE8};

}
