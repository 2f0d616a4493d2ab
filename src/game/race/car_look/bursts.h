// A burst is a ball of fire that steps through its models. At a car a flash comes with it.
#pragma once

#include "game/race/car_look/models.h"

namespace game {

struct BurstFlashRecord {
    NodeWord node;
    NodeTransform transform;
    Small<u8> alpha, step;
    GAP(0x36, 0x38)
    f32 seconds_left;
};
static_assert(sizeof(BurstFlashRecord) == 60);
inline constexpr Global<BurstFlashRecord[most_cars]> burst_flashes{0x80154FD8};

inline constexpr Global<f32> flash_seconds{0x80123C00}, burst_step_seconds{0x80123C04};

// The target is the index of a car, an s16, or else a point.
extern Routine<void(Ptr<void> target, s32 is_car, f32 scale, s32 with_sound)> spawn_burst_effect;
extern Routine<void()> reset_burst_effects;                          // for a new scene
Ptr<GameObject> start_burst(const Vec3& place, s16 car, f32 scale);  // null when there are too many objects

}
