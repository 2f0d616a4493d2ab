// Which type of car everybody drives. Players have chosen theirs, the others draw lots.
#pragma once

#include "game/race/car_look/handles.h"

namespace game {

inline constexpr Global<Resource[car_places]> car_resources{0x80142B08};

// The front end loads none yet: it only gives each type a slot.
extern Routine<void(s32 for_front_end)> load_car_models;

}
