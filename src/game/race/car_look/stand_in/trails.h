// Dust, smoke and vapour behind a car.
#pragma once

#include "game/vehicle/car.h"

namespace game {

// Only those of the wings are told their place, in the car's axes. It is called again in each frame in which a trail grows.
enum CarTrail { WheelTrails, WreckTrail = 4, WingTrails = 6 };
extern Routine<void(s16 car, s32 trail, s32 is_dust, Ptr<Vec3> place)> car_state_step;

extern Routine<void()> car_model_update;  // once a frame

}
