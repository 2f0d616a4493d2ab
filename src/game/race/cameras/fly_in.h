// During the countdown the camera flies along the grid, from ahead of the car to its place behind it.
#pragma once

#include "game/race/cameras/onlookers.h"

namespace game {

extern Routine<void()> setup_view_cameras;

// It begins at the target, which it spoils.
extern Routine<void(CameraStep step, PlayerRecord& player, Vec3& target, Mat3& rotation)> camera_mode7_shot;

}
