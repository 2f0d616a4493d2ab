// What the demonstration cartridge tells of a car type beyond its physics, and how a car is made of it.
#pragma once

#include "game/vehicle/car.h"

namespace game {

// The address of a type's physics leads here.
struct CarBuild {
    CarPhysicsParams physics;
    CarDrivetrainParams drivetrain;
    Ptr<TorqueTable> torque_table;
    f32 weight;
    f32 wheel_radius;
    f32 front_grip, rear_grip;  // a tyre's force for each pound on it
    f32 front_brake, rear_brake;
    f32 steering_lock, steering_assist;
};

f32 tyre_grip(const CarRecord& car, const CarWheelState& wheel);

void shape_body(CarRecord& car);  // the corners with which it hits the track and other cars

void square_up(Mat3& axes);  // keeping the forward direction

// Moves the points by which a car touches the track to where the car is.
void carry_contact_points(CarRecord& car);

}
