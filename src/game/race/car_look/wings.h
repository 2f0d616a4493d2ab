// The wings with which a player steers in the air. They come out of the body in six steps, to the sound of a motor.
#pragma once

#include "game/vehicle/player.h"

namespace game {

enum Side : s16 { Left, Right };

inline constexpr Global<Vec3[car_types]> wing_places{0x8011B4B4};  // of the right one when it is out

void stop_wing_motor(CarRecord& car);

// Players have them unless ghosts or weapons take part. Each carries a second model, which moves with it.
extern Routine<void(s16 car, s32 side)> setup_car_effect_slots, setup_car_effect_child_slots;

}
