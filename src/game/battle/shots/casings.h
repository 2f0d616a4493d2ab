// What a machine gun throws out with each shot.
#pragma once

#include "game/battle/battle.h"
#include "game/race/car_look/models.h"

namespace game::battle {

struct DebrisPiece {
    Ptr<DebrisPiece> next;
    NodeWord node;
    NodeTransform transform;
    f32 life;
    Vec3 velocity;
};
static_assert(sizeof(DebrisPiece) == 72);
inline constexpr Global<Pool> casings{0x8039AE80};

struct CasingThrow {
    f32 tilt_range, least_tilt;  // about the car's length
    f32 life_range;
    f32 speed_share;
};
inline constexpr Global<CasingThrow> casing_throw{0x80394EF8};
inline constexpr Global<Vec3> casing_offset{0x80394AFC};  // from the gun

void reset_casings();
void throw_casing(const PlayerRecord& player);
void update_casings();

}
