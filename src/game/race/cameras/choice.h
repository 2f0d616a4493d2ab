// Which camera each view has. Players step through four; the demonstration race draws lots.
#pragma once

#include "game/vehicle/player.h"

namespace game {

inline constexpr Global<f32[4]> camera_shot_length{0x801106B4};  // by view, in the demonstration race

// Once a frame: brings the cars' models and the cameras to where the cars are.
extern Routine<void()> update_cars_and_views;

extern Routine<void(PlayerRecord& player)> place_view_camera;

}
