// How a burst and its flash go on, frame by frame, until they remove themselves.
#pragma once

#include "game/scene/game_objects.h"

namespace game {

constexpr s32 burst_steps = 18;

extern Routine<void(GameObject& object, s16 active)> burst_sprite_callback, burst_flash_callback;
extern Routine<void(s32 car)> create_car_object;  // in place of a burst, where there is little memory

}
