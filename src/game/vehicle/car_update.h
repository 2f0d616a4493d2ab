// All that happens to one car in a tick: it drives, or wrecks and comes back, or leaves the race.
#pragma once

#include "game/vehicle/car.h"

namespace game {

extern Routine<void(s32 car)> update_car;
extern Routine<void(CarRecord& car)> update_clutch_input;  // no controller has that pedal

bool is_heard(const CarRecord& car);  // ghosts are not

extern Routine<void(s16 car)> car_wreck_timer_step;
extern Routine<void(s32 car, f32 time)> car_retire_start;
extern Routine<void(CarRecord& car)> retired_car_step;  // once it is out of the race

// Moves a car in place of its physics, once something has put this into its scripted_request.
constexpr s16 begins_scripted_motion = -2;
extern Routine<void(CarRecord& car)> car_scripted_motion_start, car_scripted_motion_step;

// For the frames, which come at other times than the ticks.
extern Routine<void(s32 car, f32 time)> car_store_tick_outputs;
extern Routine<void(f32 time)> cars_extrapolate_render_pose;

extern Routine<void()> refresh_active_cars;  // when each has had its turn

}
