// The cameras that drive along with a car.
#pragma once

#include "game/vehicle/player.h"

namespace game {

inline constexpr Global<f32[4]> view_chase_height{0x801526E0}, view_chase_distance{0x801526F8};

extern Routine<void(PlayerRecord& player)> set_chase_camera;

// The usual one, which rolls with the car on steep ground.
extern Routine<void(PlayerRecord& player, const Vec3& target)> camera_chase;
void measure_ground(const CarRecord& car, s32 view);  // for its next frame

// The others stay level. They stand behind a car that is slow, and behind its way when it is fast.
extern Routine<void(PlayerRecord& player, Vec3& offset, f32 distance, f32 height)> chase_camera_offset;
extern Routine<void(PlayerRecord& player, Vec3& target, Mat3& rotation)> camera_high_chase;
extern Routine<void(PlayerRecord& player, const Vec3& position, const Mat3& rotation, const Vec3& target)> camera_close_chase;

}
