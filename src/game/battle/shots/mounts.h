// The weapon that is seen on a car, and the fire and smoke at the muzzles of cannon and machine gun.
#pragma once

#include "game/battle/battle.h"

namespace game::battle {

// Places count from the weapon. The first ones hold only until the frame's own are set.
struct FlashRules {
    Vec3 first_cannon_place, first_gun_place;
    Vec3 gun_place;
    f32 gun_seconds, least_gun_scales[2];
    Vec3 cannon_place;
    f32 smoke_step_seconds, cannon_seconds, first_smoke_seconds, least_cannon_scale;
};
inline constexpr Global<FlashRules> flash_rules{0x80394D44};
inline constexpr Global<u32> flash_colour{0x80394884};

void clear_mount(s32 car);   // frees the nodes of its flash
void forget_mount(s32 car);  // so that the next frame builds it anew

}
