// A car's body in each view, and its colour.
#pragma once

#include "game/vehicle/player.h"

namespace game {

extern Routine<void(GameObject& object, s16 active)> car_body_callback, car_part_child_callback;
extern Routine<s16(s16 car, u8 kind)> car_body_model_handle;
extern Routine<void(s16 car, const u32& colour)> node_chain_set_word3c;

}
