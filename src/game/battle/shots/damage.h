// Whom a shot hits, and what that costs.
#pragma once

#include "game/battle/shots/shots.h"

namespace game::battle {

// Angles are in radians, to either side of a ram.
struct DamageRules {
    f32 share_past_shield;
    f32 middle_wave_push;  // a share of the nearest one's
    f32 wave_lift, wave_force;
    f32 splash_share_past_ram, ram_angle_for_splash;
    f32 least_squared_way;  // on which a shot can hit a car
    f32 ram_angle_for_shots;
};
inline constexpr Global<DamageRules> damage_rules{0x80394DC4};

// The car on its way since the start, or null. The shot then stands where it passes that car.
extern Routine<Ptr<PlayerRecord>(ModeShot& shot, const Vec3& start)> find_shot_car_hit;

extern Routine<void(ModeShot& wave)> apply_ring_damage;  // to each car once

}
