// What all cameras share that look at a car from outside.
#pragma once

#include "game/scene/views.h"
#include "game/vehicle/player.h"

namespace game {

// By view: how much of the camera's last place stays in its next one, as its mode wishes and as it came out.
inline constexpr Global<f32[4]> view_smoothing_base{0x80152720}, view_smoothing{0x80152708};

inline NodeTransform& desired_camera(const PlayerRecord& player) { return views[player.view].desired; }

inline void set_camera_mode(PlayerRecord& player, CameraMode mode)
{
    player.camera_mode = player.camera_mode_after_reset = mode;
}

void stretch_upwards(Mat3& axes, s32 level);  // of a car's model; 0 leaves it as it is

// A car that has a view is placed by its camera, so that both move together.
extern Routine<void(PlayerRecord& player, const Vec3& position, const Mat3& rotation)> place_car_model_node;

// Wishes for a camera at an offset from the target that looks at it. With a rotation it puts the car there too.
extern Routine<void(PlayerRecord& player, const Vec3& target, Ptr<Mat3> rotation, const Vec3& offset)> camera_follow;

// The same for a camera that takes its place at once.
void camera_jump(PlayerRecord& player, const Vec3& target, Mat3& rotation, const Vec3& offset);

}
