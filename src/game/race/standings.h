// How a race has ended.
#pragma once

#include "game/vehicle/car.h"

namespace game {

inline constexpr Global<u8[most_cars]> standings{0x80143F54};  // cars, the winner first
inline constexpr Global<s32> tied_with_leader{0x80150B60};

}
