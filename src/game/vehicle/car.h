// The cars of a race, as their physics sees them.
#pragma once

#include "game/track/geometry.h"

namespace game {

enum Wheel { FrontLeft, FrontRight, RearLeft, RearRight };

enum class Surface : s32 { Loose1 = 1, Loose2 = 2, None = 8 };

enum class Driver : s8 { None, Computer, Player };

// The build of a car type.
struct CarPhysicsParams {
    GAP(0x00, 0x0C)
    Vec3 inverse_inertia;
    f32 spring[4];
    f32 anti_roll;
    GAP(0x2C, 0x30)
    f32 damping_in[4];
    f32 damping_out[4];
    GAP(0x50, 0x58)
    f32 air_drag;
    f32 rolling_drag;
    GAP(0x60, 0x70)
    Vec3 mount[4];
    GAP(0xA0, 0xB4)
};

struct CarDrivetrainParams {
    f32 rear_independence;  // 0: the rear wheels push as one, 1: each for itself
    GAP(0x04, 0x24)
    f32 stability;
};

struct CarWheelState {
    GAP(0x00, 0x5C)
};

// Vectors are in the car's own axes (x sideways, y up, z forward) unless they say "world".
struct CarRecord {
    Ptr<CarPhysicsParams> physics;
    Ptr<CarDrivetrainParams> drivetrain;
    Small<u8> type;
    GAP(0x009, 0x010)
    Vec3 force;
    Vec3 torque;
    Vec3 acceleration;
    Vec3 angular_acceleration;
    Vec3 velocity;
    Vec3 angular_velocity;
    Vec3 air_force;
    Vec3 wheel_force[4];
    Vec3 contact_velocity[4];
    Vec3 collision_force[4];
    GAP(0x0F4, 0x124)
    Vec3 external_force;
    GAP(0x130, 0x13C)
    Vec3 external_torque;
    GAP(0x148, 0x178)
    Mat3 contact_frame[4];
    Vec3 gravity;
    GAP(0x214, 0x220)
    Vec3 world_velocity;
    Vec3 world_position;
    Vec3 last_world_position;
    GAP(0x244, 0x2D4)
    Vec3 world_gravity;
    GAP(0x2E0, 0x2EC)
    Mat3 orientation;
    Mat3 world_ground_frame[4];
    GAP(0x3A0, 0x3B0)
    f32 steer_angle;
    f32 wheel_torque[4];
    GAP(0x3C4, 0x3D0)
    f32 throttle;
    f32 brake;
    GAP(0x3D8, 0x3F0)
    f32 speed;
    GAP(0x3F4, 0x3F8)
    Small<s16> steered_in_air;
    GAP(0x3FA, 0x430)
    CarWheelState wheel[4];
    Small<u16> ground_polygon[4];
    GAP(0x5A8, 0x5A9)
    Small<s8> rear_wheels_linked;
    GAP(0x5AA, 0x5AC)
    f32 steering_assist;
    GAP(0x5B0, 0x5B4)
    f32 grip;
    f32 air_steering;
    f32 weight;
    f32 mass;
    GAP(0x5C4, 0x5CC)
    f32 compression[4];
    GAP(0x5DC, 0x5EC)
    f32 clearance[4];
    GAP(0x5FC, 0x60C)
    Surface surface[4];
    GAP(0x61C, 0x634)
    f32 tick_length;
    GAP(0x638, 0x640)
    Small<s8> wrecked;
    GAP(0x641, 0x648)
    Ptr<TrackPolygon> push_zone;
    GAP(0x64C, 0x650)
    f32 collision_strength;
    GAP(0x654, 0x710)
    s32 last_tick;     // of the race, when the car last moved
    f32 time;          // of the race, in seconds
    f32 tick_seconds;  // since it moved before
    GAP(0x71C, 0x720)
    f32 steering;  // what its driver does: -1 to 1, the others 0 to 1
    GAP(0x724, 0x728)
    f32 brake_pedal;
    f32 throttle_pedal;
    Small<s8> wanted_gear;  // -1 for reverse
    Small<s8> air_steering_button;
    Small<s8> reset_button;
    GAP(0x733, 0x7C6)
    Small<s16> index;
    GAP(0x7C8, 0x7CA)
    Small<s16> drone;
    Small<Driver> driver;
    GAP(0x7CD, 0x7D4)
    u32 state;
    GAP(0x7D8, 0x7E8)
    Small<s8> laps_done;
    GAP(0x7E9, 0x808)
};
static_assert(sizeof(CarRecord) == 0x808);

constexpr u32 car_is_wreck = 0x10;  // in its state

inline constexpr Global<CarRecord[6]> cars{0x8014A250};
inline constexpr Global<f32> gravity{0x80142764};

extern Routine<void(CarRecord&car)> car_ground_contact, car_wheel_step, car_pose_step;

extern Routine<void(const Vec3& velocity, const Vec3& angular_velocity, const Vec3& mount, f32 steer_angle,
                    const Mat3& orientation, const Mat3& ground_frame, Mat3& contact_frame, Vec3& contact_velocity)>
    wheel_orientation_update;

extern Routine<void(CarRecord& car, const Vec3& contact_velocity, const Mat3& contact_frame, CarWheelState& wheel, f32 torque,
                    Vec3& force, f32 compression, f32 compression_across, f32 spring, f32 anti_roll, f32 damping_in,
                    f32 damping_out, s32 on_loose_ground, f32 scale)>
    wheel_contact_update;

}
