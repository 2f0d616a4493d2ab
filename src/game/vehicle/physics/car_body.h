// The car as a rigid body on four springs.
#pragma once

#include "game/vehicle/car.h"

namespace game {

extern Routine<void(CarRecord& car)> car_wheel_step;

extern Routine<void(CarRecord& car)> car_ground_contact;  // before the forces
extern Routine<void(CarRecord& car)> car_pose_step;       // after them

extern Routine<void(const Vec3& velocity, const Vec3& angular_velocity, const Vec3& mount, f32 steer_angle,
                    const Mat3& orientation, const Mat3& ground_frame, Mat3& contact_frame, Vec3& contact_velocity)>
    wheel_orientation_update;

extern Routine<void(CarRecord& car, const Vec3& contact_velocity, const Mat3& contact_frame, CarWheelState& wheel, f32 torque,
                    Vec3& force, f32 compression, f32 compression_across, f32 spring, f32 anti_roll, f32 damping_in,
                    f32 damping_out, s32 on_loose_ground, f32 scale)>
    wheel_contact_update;

}
