// Gearbox, engine, clutch and differential: from the throttle to the torque on the rear wheels.
#pragma once

#include "game/vehicle/car.h"

namespace game {

inline constexpr Global<f32[][highest_gear + 2]> gear_ratio_table{0x80110EBC};  // by transmission, then from reverse on
inline constexpr Global<f32[][3]> torque_scale_table{0x801110C4};               // by engine, then by tuning

extern Routine<void(CarRecord& car)> car_drivetrain_step;
extern Routine<s16(const CarRecord& car, s16 speed, s16 throttle, const TorqueTable& table)> engine_torque_lookup;

}
