// Computer cars catch up with the players, or wait for them.
#pragma once

#include "guest/routine.h"

namespace game {

inline constexpr Global<s8> leaders_keep_pace{0x80152015};

extern Routine<void()> update_computer_car_pace;  // once a frame
extern Routine<void()> update_car_race_flags;

}
