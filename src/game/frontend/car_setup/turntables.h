// Each view's car turns on a pedestal. When another is chosen, one fades into the other.
#pragma once

#include "game/frontend/car_setup/state.h"
#include "game/scene/nodes.h"
#include "game/text/text.h"

namespace game::frontend::car_setup {

// In quarters of a second: within the first angle of its aim a car arrives, else it turns by the second.
struct TurnRate {
    f32 reach, step;
};

// Angles are in radians. Where two stand for one, the first is taken away before a turn and the second added after it.
struct TurntableMotion {
    f32 least_angle, most_angle, full_turn;
    f32 rest, before_rest, after_rest;  // where it ends when the race begins
    f32 before_side;                    // to show its rims, a car turns the nearer side to the camera
    f32 forwards_above;
    TurnRate forwards;
    f32 backwards_below;
    TurnRate backwards, down, up;
    f32 after_side;
    f32 speed, tilt;
    f32 tall_car_heights[2], heights[2];  // in one view, and in several
    f32 reflection_turn, reflection_distance;
    f32 pedestal_tilts[2];  // of what turns, and of what stands still
    f32 pedestal_heights[2];
};
static_assert(sizeof(TurntableMotion) == 0x78);

inline constexpr Global<TurntableMotion> turntable_motion{0x803B9674};
inline constexpr Global<f32> first_angle{0x803B973C};
inline constexpr Global<s32[4][2]> pedestals{0x803B25CC};  // their nodes; -1 while there are none
constexpr Text pedestal_models[]{Text{0x803B85B0}, Text{0x803B85BC}};

void build_turntable(s32 player);  // once his car is chosen
void remove_turntable(s32 player);
extern Routine<void()> update_car_turntables;

}
