// Once a frame the cars are copied for all that shows them: cameras, models and the HUD.
#pragma once

#include "game/vehicle/car.h"

namespace game {

// A force tilts the body from `start` on, and by `angle` once it has grown by `span` more.
struct Lean {
    f32 start, span, angle;
};
struct BodyLeanParams {
    Lean speeding_up, braking, turning;
};
inline constexpr Global<Ptr<BodyLeanParams>[3]> body_leans{0x80111560};
inline constexpr Global<u8[car_types]> body_lean_of_type{0x8011156C};

struct Smoothing {
    f32 kept, added;

    f32 step(f32& value, f32 wanted) const { return value = kept * value + added * wanted; }
};
inline constexpr Global<Smoothing> pitch_smoothing{0x801244B0}, roll_smoothing{0x801244B8};

// How much a wheel must slip for each quarter of a whole skid, and how much of one smokes and draws a mark.
struct WheelEffectThresholds {
    s32 slip[5];
    f32 smoke, mark;
};
inline constexpr Global<WheelEffectThresholds[4]> wheel_effect_thresholds{0x80120EEC};

// Bits of a car's state, by wheel.
inline constexpr Global<u32[4]> wheel_marks{0x80120EBC}, wheel_raises_dust{0x80120ECC}, wheel_raises_smoke{0x80120EDC};

extern Routine<void()> sync_car_render_states;
extern Routine<void()> cars_update_state_counters;  // lets cars blink that have just come back

}
