// What a race calls on the floors above it.
#pragma once

#include "game/vehicle/player.h"

namespace game {

extern Routine<void()> setup_race_hud;  // builds it once, and keeps it up to date from then on

namespace battle {
extern Routine<void()> reset_ground_marks;  // of every race that has room for the overlay
extern Routine<void()> clear_pickup_spawn_count, count_pickup_spawn_point;
extern Routine<void(s32 again)> build_pickup_spawn_table;
extern Routine<void(const Vec3& centre, const Vec3& from, s32 attacker, f32 squared_radius, s32 damage)> apply_splash_damage;
extern Routine<void()> start_mode6_race;
extern Routine<void()> update_mode6_race, update_mode6_pickups;      // once a frame
void land_notices();                                                 // all points in the air count at once
extern Routine<void(s16 player)> start_car_process;                  // gives it its weapon
extern Routine<void(const Vec3& place, s32 car)> place_ground_mark;  // where the car blew up
}

namespace frontend {
extern Routine<void()> reset_frontend_car_slots, reset_car_model_cache;
inline constexpr Global<Ptr<NodeTransform>[4][12]> car_transforms{0x803B9AA0};  // by view
}

}
