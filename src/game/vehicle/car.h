// The cars of a race, as their physics sees them. Lengths are feet, forces pounds.
#pragma once

#include "game/core/race_rules.h"
#include "game/track/geometry.h"

namespace game {

enum Wheel { FrontLeft, FrontRight, RearLeft, RearRight };

constexpr s16 ground_plain = 0, ground_rough = 1, ground_dusty = 2, ground_none = 8;  // how it looks and feels

inline bool is_loose(Surface surface) { return surface == Surface::Loose1 || surface == Surface::Loose2; }

enum class Driver : s8 { None, Computer, Player };

constexpr s32 most_cars = 6;
constexpr s32 reverse_gear = -1, neutral_gear = 0, highest_gear = 4;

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
    Ptr<f32> hub_height[4];  // above the mount
    Vec3 mount[4];           // where a wheel that hangs free touches the ground
    f32 inverse_engine_inertia;
    f32 engine_per_wheel_speed;
    f32 clutch_torque;
    f32 upshift_speed, downshift_speed;
};
static_assert(sizeof(CarPhysicsParams) == 0xB4);
inline constexpr Global<Ptr<CarPhysicsParams>[car_types]> car_physics_params { 0x80110D08 };

struct CarDrivetrainParams {
    f32 rear_independence;  // 0: the rear wheels push as one, 1: each for itself
    GAP(0x04, 0x08)
    f32 torque_scale;
    f32 final_drive;
    f32 clutch_scale;
    f32 shift_scale;
    GAP(0x18, 0x20)
    f32 skid_threshold_scale;
    f32 stability;
};

// By throttle, then by engine speed.
struct TorqueTable {
    static constexpr s32 rows = 10, columns = 12;
    static constexpr s32 throttle_step = 14, speed_step = 1150;  // full throttle is 128; revolutions a minute
    Small<s16> torque[rows][columns];
};

// From a car's middle to its ends.
struct CarBodySize {
    f32 front, rear, side, top;
};
inline constexpr Global<CarBodySize[car_types]> car_body_sizes{0x8011F844};

struct CarWheelState {
    f32 radius;
    GAP(0x04, 0x14)
    f32 inverse_inertia;
    GAP(0x18, 0x48)
    f32 spin;
    GAP(0x4C, 0x50)
    f32 side_slip, spin_slip;  // how fast its tread slides over the ground
    Small<s8> state;
    GAP(0x59, 0x5C)
};

// Vectors are in the car's own axes (x sideways, y up, z forward) unless they say "world".
// While a race runs, cars belong to the simulation thread.
struct CarRecord {
    Ptr<CarPhysicsParams> physics;
    Ptr<CarDrivetrainParams> drivetrain;
    Small<u8> type;
    Small<s8> transmission, automatic;
    Small<s8> tuning, engine, tyres, chassis, rims;  // as its driver has chosen them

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
    Vec3 corner[4];  // of its body, by the wheel next to it
    Vec3 external_force, last_external_force;
    Vec3 external_torque;
    Vec3 most_collision_force, least_collision_force;  // since the camera last looked; only of the players' cars
    Vec3 most_external_force, least_external_force;
    Mat3 contact_frame[4];
    Vec3 gravity;
    Vec3 world_acceleration;
    Vec3 world_velocity;
    Vec3 world_position;
    Vec3 last_world_position;
    Vec3 world_mount[4];
    Vec3 world_corner[4], last_world_corner[4];
    Vec3 world_gravity;
    Vec3 rotation;  // since the last frame
    Mat3 orientation;
    Mat3 world_ground_frame[4];
    Ptr<CollisionCell> ground_cell[4];

    f32 steer_angle;
    f32 wheel_torque[4];
    f32 steering_lock;
    GAP(0x3C8, 0x3CC)
    f32 clutch;  // 1 is open
    f32 throttle;
    f32 brake;
    GAP(0x3D8, 0x3DC)
    f32 brake_torque[4];
    GAP(0x3EC, 0x3F0)
    f32 speed;
    Small<s16> gear, requested_gear;
    Small<s16> steered_in_air;
    GAP(0x3FA, 0x3FC)
    s32 wing_sound;  // the handle of their motor's; -1 for none
    f32 time_scale;
    f32 engine_torque, engine_speed;
    Ptr<TorqueTable> torque_table;
    f32 drive_torque;
    f32 inverse_axle_inertia, inverse_driveline_inertia;  // without the engine, and with it
    f32 axle_speed;
    f32 clutch_torque;
    f32 driveline_speed;  // at the clutch
    f32 gear_ratio, engine_per_axle_speed;

    CarWheelState wheel[4];
    Small<u16> ground_polygon[4];
    Small<s8> drive_follows_load;
    Small<s8> rear_wheels_linked;
    GAP(0x5AA, 0x5AC)
    f32 steering_assist;
    GAP(0x5B0, 0x5B4)
    f32 grip;
    f32 air_steering;
    f32 weight;
    f32 mass;
    f32 collision_mass;
    GAP(0x5C8, 0x5CC)
    f32 compression[4];
    f32 spring_travel[4];  // the compression, but never below 0
    f32 clearance[4];
    f32 clearance_rate[4];
    Surface surface[4];
    Small<s16> ground_look[4];
    Small<s16> ground_pace[4];  // makes the car's time run faster or slower
    Small<s16> ground_id[4];
    f32 tick_length, tick_rate;

    f32 crash_force;  // more wrecks it
    Small<s8> wrecked;
    Small<s8> rolls_over;
    Small<s8> impact;  // on its springs, 0 to 3
    GAP(0x643, 0x644)
    Small<u16> impact_wheels;
    GAP(0x646, 0x648)
    Ptr<TrackPolygon> push_zone;
    GAP(0x64C, 0x650)
    f32 collision_strength;
    f32 radius;
    f32 next_shift_time;
    Small<s16> stall_state;
    GAP(0x65E, 0x66C)

    // Where it is put on the track.
    Vec3 start_position;
    Mat3 start_orientation;
    GAP(0x69C, 0x6BC)
    s32 start_speed;
    f32 start_time;
    Small<s16> scripted_step;  // -1 unless something else than its physics moves it
    GAP(0x6C6, 0x6CC)
    Small<s8> reset_by_button, reset_by_surface;
    GAP(0x6CE, 0x6D0)
    Small<s16> grid_place;  // from most_cars on it comes back into a race that runs
    GAP(0x6D2, 0x6D4)
    Vec3 scripted_start;  // where it was when its scripted motion began
    GAP(0x6E0, 0x710)

    s32 last_tick;     // of the race, when the car last moved
    f32 time;          // of the race, in seconds
    f32 tick_seconds;  // since it moved before
    Small<s16> moves;
    Small<s16> rolls_out;  // while it retires

    f32 steering;  // what its driver does: -1 to 1, the others 0 to 1
    f32 clutch_pedal;
    f32 brake_pedal;
    f32 throttle_pedal;
    Small<s8> wanted_gear;
    Small<s8> air_steering_button;
    Small<s8> reset_button;
    GAP(0x733, 0x734)

    // What its last tick left for the frames, in the world's axes and the race's time.
    Vec3 tick_acceleration, tick_velocity, tick_position;
    Small<s16> shown_speed;  // in quarters of a foot a second
    GAP(0x75A, 0x75C)
    f32 shown_compression[4];
    f32 shown_height[4];  // of each wheel above the ground
    Vec3 shown_acceleration, shown_velocity, shown_position;
    Mat3 shown_orientation;

    Small<s16> scripted_request;
    Small<s16> index;  // its own; taken in the order of the records, the indices of the cars that race
    Small<s16> in_race;
    Small<s16> drone;  // a computer car, which moves when its turn comes
    Small<Driver> driver;
    Small<u8> colours[3];
    Small<s16> shown_engine_speed;
    GAP(0x7D2, 0x7D4)
    u32 state;
    GAP(0x7D8, 0x7DC)
    Small<s8> starts_at_first_section;
    Small<u8> takes_part;
    Small<s8> alone;  // no player is near
    Small<s8> hidden;
    Small<s16> off_route;
    Small<s16> section, next_section;
    Small<s16> rival;  // the player whose pace it keeps; its own index for none
    Small<s8> laps_done;
    Small<s8> gate_side;          // of the next section's gate: 1 beyond it, -1 before it
    Small<s8> collides, settled;  // both are 0 for a while after it came back
    f32 speed_pace, time_pace;    // what lets a computer car catch up or wait
    f32 tick_scale;
    f32 skid[4];  // 0 to 1: sliding on the right and on the left, spinning at the front and at the rear
};
static_assert(sizeof(CarRecord) == 0x808);

// In a car's state.
constexpr u32 car_blinks = 0x8;
constexpr u32 car_is_wreck = 0x10, car_burns = 0x60;
constexpr u32 car_scrapes[4] = {0x80, 0x100, 0x4000, 0x2000};  // by wheel
constexpr u32 car_bottoms_out = 0x800;
constexpr u32 car_brakes = 0x1000;
constexpr u32 car_touches_track = 0x100000;  // with its body

inline constexpr Global<CarRecord[most_cars]> cars{0x8014A250};
inline constexpr Global<f32> gravity{0x80142764};

// What can be chosen for a car, by type. The first row holds what computer cars have, then comes one for each player.
using CarChoices = Global<s8[5][car_types]>;
inline constexpr CarChoices car_tunings{0x8011103C}, car_engines{0x80111080}, car_tyres{0x8011119C}, car_chassis{0x80111230},
    car_flight_classes{0x8011128C}, car_rims{0x8011157C}, car_horns{0x801115C0};
inline constexpr CarChoices first_paints{0x80111604}, second_paints{0x80111648}, third_paints{0x8011168C};
inline constexpr Global<f32[5][car_types]> front_wheel_sizes{0x801112DC}, rear_wheel_sizes{0x801113E0};

}
