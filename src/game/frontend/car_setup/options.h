// What can be chosen for a car, who is offered it, and what comes of it.
#pragma once

#include "game/frontend/car_setup/state.h"
#include "game/vehicle/drivers/recording.h"

#include <array>

namespace game::frontend::car_setup {

inline constexpr Global<u8[car_types]> car_order{0x803B3010};
inline constexpr Global<u8[car_types]> offered_paints{0x803B3020};  // a bit for each of the three

struct WheelSteps {
    f32 front_step, least_front, most_front, rear_step, least_rear;
};
inline constexpr Global<WheelSteps> wheel_steps{0x803B978C};
constexpr f32 smallest_wheel = 0.75f, largest_wheel = 1.5f;

// How well a car does, from 0 to 1: the products of the factors of its five parts.
constexpr s32 figure_count = 4;
using Figures = f32[figure_count];
inline constexpr Global<Figures[4]> figures{0x803BA190};
inline constexpr Global<Figures[8]> transmission_factors{0x803B28C8};
inline constexpr Global<Figures[3]> tuning_factors{0x803B2948};
inline constexpr Global<Figures[9]> engine_factors{0x803B2978};
inline constexpr Global<Figures[5]> tyre_factors{0x803B2A08};
inline constexpr Global<Figures[6]> chassis_factors{0x803B2A58};

inline bool is_part(Option option) { return option >= Transmission && option <= Chassis; }

extern Routine<bool(Option option, s32 player)> is_option_available;
extern Routine<void(s32 player)> compute_car_stats;

// For the player's chosen car.
s32 value_of(s32 player, Option option);
f32& wheel_size_of(s32 player, Option option);

using Paints = std::array<u8, 3>;
Paints paints_of(s32 player, s32 type);

void load_choices(s32 player);  // from his profile, as far as he has earned them

// A step of 0 brings back what is usual. Returns whether the option can be changed at all.
bool change_option(s32 player, Option option, s32 step);

void dress_as(s32 view, const InputStream& ghost);  // gives the view's car its wheels

}
