// The cameras that watch a car from places of their own: beside the track, along it, or on a circle around the car.
#pragma once

#include "game/vehicle/player.h"

namespace game {

enum class CameraStep : s32 { Begin, BeginPulled, GoOn };  // one that is pulled comes part of the way to the car

// A good place for a camera.
struct CameraAnchor {
    Small<u8> is_pulled;
    GAP(0x01, 0x04)
    Vec3 position;
};
inline constexpr Global<Ptr<CameraAnchor>[6]> track_camera_anchors{0x801108B0};
inline constexpr Global<f32> height_after_last_anchor{0x80124558};

extern Routine<void(PlayerRecord& player)> camera_pick_anchor;  // ahead of the car

// These begin at the target; for the second its x is the number of a point.
extern Routine<void(CameraStep step, PlayerRecord& player, const Vec3& target, Mat3& rotation)> camera_fixed_anchor,
    camera_track_travel;

enum class Orbit : u8 { None, Circles, Holds };
inline constexpr Global<Orbit[most_cars]> car_orbit_state{0x80110680};
struct OrbitPace {
    f32 seconds_per_step, angle_per_second;
};
inline constexpr Global<OrbitPace> holding_pace{0x801244D8}, circling_pace{0x801244E0};
extern Routine<void(PlayerRecord& player, const Vec3& target, Mat3& rotation)> camera_orbit;

}
