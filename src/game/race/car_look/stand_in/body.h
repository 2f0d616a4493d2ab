// A car's body in each view, its colour, and what trails behind it.
#pragma once

#include "game/vehicle/player.h"

namespace game {

extern Routine<void(GameObject&object, s16 active)> car_body_callback, car_part_child_callback;
extern Routine<s16(s16 car, u8 kind)> car_body_model_handle;
extern Routine<void(s16 car, const u32& colour)> node_chain_set_word3c;

// Dust, smoke and vapour; only those of the wings are told their place.
enum CarTrail { WheelTrails, WreckTrail = 4, WingTrails = 6 };
extern Routine<void(s16 car, s32 trail, s32 is_dust, Ptr<Vec3> place)> car_state_step;

extern Routine<void()> car_model_update;  // once a frame

}
