// Moves a car's body for one tick: wheels, wind, drag and collisions give a force and a torque, these a new speed and spin.
// A torque is force × arm here, and not arm × force: all of the game turns that way round.

#include "game/vehicle/physics/car_body.h"

#include "game/core/extras.h"
#include "game/core/race_rules.h"
#include "game/vehicle/player.h"
#include "game/vehicle/upwards.h"

#include <algorithm>
#include <cmath>

namespace game {

constexpr Global<f32[3]> flight_drag{0x8011416C};
constexpr Global<f32[3]> flight_gravity{0x80114178};
constexpr Global<f32> loose_ground1_drag{0x80114160};
constexpr Global<f32> loose_ground2_drag{0x80114164};
constexpr Global<f32> road_drag{0x80114168};
constexpr Global<f32> air_spin_damping{0x80114184};
constexpr Global<f32> wreck_spin_damping{0x80114188};
constexpr Global<f32> rolling_throttle{0x801243B4};
constexpr Global<f32> rolling_speed{0x801243B8};
constexpr Global<f32> collision_spin_damping{0x801243BC};
constexpr Global<f32> fast_steering_assist{0x801243C0};
constexpr Global<f32> stream_speed{0x801243C4};
constexpr Global<f32> belt_speed{0x801243C8};
constexpr Global<f32> wreck_drag{0x801243CC};
constexpr Global<f32> all_terrain_drag1{0x801243D0};
constexpr Global<f32> all_terrain_drag2{0x801243D4};

extern Routine<void(CarRecord& car)> car_apply_surface_push, car_compute_wheel_forces, car_sum_forces, car_wheel_forces_and_sum,
    car_apply_steering_assist, car_sum_torques, car_compute_accelerations, car_integrate_velocity;
extern Routine<void(const CarRecord& car, const Vec3& torque, Vec3& result)> car_scale_by_inverse_inertia;

static s32 flight_class(const CarRecord& car)
{
    return car_flight_classes[car.driver == Driver::Player ? car.index + 1 : 0][car.type];
}

static bool all_wheels_above(const CarRecord& car, f32 height)
{
    return std::ranges::all_of(car.clearance, [=](f32 clearance) { return clearance > height; });
}

GAME_ROUTINE(0x800E2A64, void, car_wheel_step)(CarRecord& car)
{
    car_ground_contact(car);
    car_compute_wheel_forces(car);
    car_sum_forces(car);
    car_apply_steering_assist(car);
    car_sum_torques(car);
    car_compute_accelerations(car);
    car_integrate_velocity(car);
    car_pose_step(car);
}

static void update_wheel(CarRecord& car, s32 w, bool on_loose_ground)
{
    const CarPhysicsParams& physics = *car.physics;
    const s32 across = w ^ 1;
    wheel_contact_update(car, car.contact_velocity[w], car.contact_frame[w], car.wheel[w], car.wheel_torque[w],
                         car.wheel_force[w], car.compression[w], car.compression[across], physics.spring[w], physics.anti_roll,
                         physics.damping_in[w], physics.damping_out[w], on_loose_ground, 1.0f);
}

static void update_wheels(CarRecord& car)
{
    for (s32 w = 0; w < 4; ++w) {
        const f32 steer_angle = w <= FrontRight ? car.steer_angle : 0.0f;
        wheel_orientation_update(car.velocity, car.angular_velocity, car.physics->mount[w], steer_angle, car.orientation,
                                 car.world_ground_frame[w], car.contact_frame[w], car.contact_velocity[w]);
    }

    for (s32 w : {FrontLeft, FrontRight}) {
        update_wheel(car, w, false);
        if (car.wheel_force[w].z < 0.0f) car.wheel_force[w].z *= 1.0f - car.throttle;
    }

    // As the game does: the second kind of loose ground counts under the front left wheel, not the rear right one.
    const Surface* under = car.surface;
    const bool loose =
        is_loose(under[RearLeft]) && (under[RearRight] == Surface::Loose1 || under[FrontLeft] == Surface::Loose2);
    for (s32 w : {RearLeft, RearRight}) update_wheel(car, w, loose);
}

static f32 ground_drag(const CarRecord& car)
{
    const bool all_terrain = tyre_option == all_terrain_tyres && extras_change_driving();
    const auto under_both = [&](Surface kind) { return car.surface[RearLeft] == kind && car.surface[RearRight] == kind; };
    if (under_both(Surface::Loose1)) return loose_ground1_drag * (all_terrain ? all_terrain_drag1 : 1.0f - car.grip);
    if (under_both(Surface::Loose2)) return loose_ground2_drag * (all_terrain ? all_terrain_drag2 : 1.0f - car.grip);
    return road_drag * (all_terrain ? 0.0f : car.grip);
}

// The wind blows along the world's x axis. It slows or speeds up every car, but only moves one that flies.
static void update_air(CarRecord& car)
{
    const f32 wind = wind_strength;
    const bool sheltered = players[car.index].sheltered;
    Vec3& air = car.air_force;

    air.x = air.y = 0.0f;
    if (!sheltered && std::ranges::count(car.surface, Surface::None) == 4) {
        air.x = car.orientation.right.x * wind * wind * 80.0f;
        air.y = car.orientation.up.x * wind * wind * 80.0f;
    }

    const bool wreck = car.state & car_is_wreck;
    const f32 air_speed = sheltered ? car.velocity.z : car.velocity.z - car.orientation.forward.x * wind * 20.0f;
    const f32 drag = (wreck ? wreck_drag : 30.0f) + car.physics->rolling_drag +
                     (wreck ? 10.0f : car.physics->air_drag) * air_speed * air_speed;
    air.z = air_speed <= 0.0f ? drag : -drag;
    if (car.steered_in_air) air.z *= flight_drag[flight_class(car)];
    air.z += ground_drag(car) * air_speed;
}

GAME_ROUTINE(0x800E23A4, void, car_compute_wheel_forces)(CarRecord& car)
{
    update_wheels(car);
    if (car.push_zone) car_apply_surface_push(car);
    update_air(car);
}

// A stream carries cars up to its own speed.
static void push_in_stream(CarRecord& car, const Vec3& direction, s32 strength)
{
    const f32 missing_speed = stream_speed * f32(strength) - dot(direction, car.world_velocity);
    car.external_force += into_axes(direction * (missing_speed * car.mass), car.orientation);
}

// Carries a car along in streams, on belts and on moving objects.
GAME_ROUTINE(0x800E1F80, void, car_apply_surface_push)(CarRecord& car)
{
    const TrackPolygon& zone = *car.push_zone;
    const auto& row = zone.frame[0];
    const Vec3 direction = Vec3{f32(row[0]), f32(row[1]), f32(row[2])} * (1.0f / 16384);
    s32 strength = zone.push >> push_strength_shift;

    if (zone.push & push_strongly) {
        strength *= 8;
        if (strength > 50) return push_in_stream(car, direction, strength);
    }

    bool carried[4];
    for (s32 w = 0; w < 4; ++w) {
        const TrackPolygon& under = track_polygons[car.ground_polygon[w]];
        carried[w] = car.clearance[w] <= 0.0f && under.pushes();
    }

    const bool with_object = zone.push & push_with_object;
    Vec3 motion = direction;
    if (with_object) moving_object_velocity(strength, motion);

    if (std::ranges::count(carried, true) < 3) {
        if (with_object) vec3_normalize_in_place(motion);
        const Vec3 push = into_axes(motion * (car.mass * 30.0f), car.orientation);
        for (s32 w = 0; w < 4; ++w)
            if (carried[w]) car.wheel_force[w] += push;
    } else {
        const f32 time = with_object ? car.tick_length : belt_speed * f32(strength) * car.tick_length;
        car.world_position.x += time * motion.x;
        car.world_position.z += time * motion.z;
    }
}

// An axle that is linked shares its forward force. A wheel whose partner hangs in the air gets none.
static void link_rear_wheels(CarRecord& car)
{
    f32& left = car.wheel_force[RearLeft].z;
    f32& right = car.wheel_force[RearRight].z;
    const f32 mean = (left + right) * 0.5f;
    if (mean <= 0.0f) return;

    const f32 own = car.drivetrain->rear_independence;
    left = car.surface[RearRight] == Surface::None ? 0.0f : mean * (1.0f - own) + left * own;
    right = car.surface[RearLeft] == Surface::None ? 0.0f : mean * (1.0f - own) + right * own;
}

GAME_ROUTINE(0x800E1C30, void, car_sum_forces)(CarRecord& car)
{
    if (car.rear_wheels_linked) link_rear_wheels(car);

    const Vec3* wheel = car.wheel_force;
    car.force = wheel[0] + wheel[1] + wheel[2] + wheel[3];

    car.world_gravity.y = -(gravity * car.mass);
    const bool sinking = car.world_position.y <= car.last_world_position.y;
    if (car.steered_in_air && sinking) car.world_gravity.y *= flight_gravity[flight_class(car)];
    car.gravity = into_axes(car.world_gravity, car.orientation);
    car.force += car.gravity;
    car.force += car.air_force;

    const Vec3* hit = car.collision_force;
    const Vec3 collision = hit[0] + hit[1] + hit[2] + hit[3];
    car.collision_strength = vec3_length(collision);
    car.force += collision;
    car.force += car.external_force;
}

// Turns a car more willingly than its tyres would, and catches it when its tail breaks out.
GAME_ROUTINE(0x800E1AA0, void, car_apply_steering_assist)(CarRecord& car)
{
    if (car.state & car_is_wreck) return;
    f32& yaw = car.external_torque.y;

    if (car.surface[FrontLeft] != Surface::None || car.surface[FrontRight] != Surface::None) {
        const f32 assist = std::min(car.steering_assist + car.brake * 0.5f, 1.0f);
        yaw -= car.speed <= 100.0f ? car.speed * car.steering * 120.0f * assist : fast_steering_assist * car.steering * assist;
    }

    const f32 slide = car.velocity.x;
    if (car.velocity.z >= 0.0f && car.angular_velocity.y * slide > 0.0f) {
        if (car.drone) yaw -= slide * 100.0f;
        else if (car.brake < 0.5f) yaw -= car.drivetrain->stability * slide * 100.0f;
    }
}

GAME_ROUTINE(0x800E15A0, void, car_sum_torques)(CarRecord& car)
{
    const Vec3* mount = car.physics->mount;
    Vec3& torque = car.torque;
    torque = {0.0f, 0.0f, 0.0f};
    for (s32 w = 0; w < 4; ++w) torque += cross(car.wheel_force[w], {mount[w].x, mount[w].y + car.compression[w], mount[w].z});
    for (s32 w = 0; w < 4; ++w) torque += cross(car.collision_force[w], {mount[w].x, 0.0f, mount[w].z});

    const bool may_steer = !(car.state & car_is_wreck) && race_mode != RaceMode::Battle && all_wheels_above(car, 5.0f);
    car.steered_in_air = may_steer && car.air_steering_button;
    const Ptr<PlayerInputRecord> player = players[car.index].input;
    if (car.steered_in_air && player) {
        const Vec2 stick = player->input.stick;
        torque.x -= car.speed * (car.air_steering * stick.y);
        torque.z += stick.x * car.air_steering * car.speed * (track_mirror_flag ? -1.0f : 1.0f);
    }
    torque += car.external_torque;
}

GAME_ROUTINE(0x800E1500, void, car_scale_by_inverse_inertia)(const CarRecord& car, const Vec3& torque, Vec3& result)
{
    const Vec3& inverse = car.physics->inverse_inertia;
    result = {torque.x * inverse.x, torque.y * inverse.y, torque.z * inverse.z};
}

GAME_ROUTINE(0x800E1540, void, car_compute_accelerations)(CarRecord& car)
{
    car.acceleration = car.force * (gravity / car.weight);
    car_scale_by_inverse_inertia(car, car.torque, car.angular_acceleration);
}

GAME_ROUTINE(0x800E114C, void, car_integrate_velocity)(CarRecord& car)
{
    constexpr f32 fastest_fall = 300.0f;
    Vec3& velocity = car.velocity;
    Vec3& spin = car.angular_velocity;

    velocity += car.acceleration * car.tick_length;
    if (car.throttle < rolling_throttle) {
        if (std::fabs(velocity.x) < rolling_speed) velocity.x = 0.0f;
        if (std::fabs(velocity.z) < rolling_speed) velocity.z = 0.0f;
    }
    if (players[car.index].race_state != RaceState::OutOfRace) car.speed = vec3_length(velocity);
    if (car.speed > fastest_fall) {
        velocity *= fastest_fall / car.speed;
        return;  // As the game does: at that speed a car keeps its spin.
    }

    Vec3 change = car.angular_acceleration * car.tick_length;
    if (car.collision_strength != 0.0f) change -= spin * collision_spin_damping;
    spin += change;
    if (car.wrecked || all_wheels_above(car, 0.0f)) {
        const f32 damping = car.wrecked ? wreck_spin_damping : air_spin_damping;
        spin -= spin * (dot(spin, spin) * damping);
    }

    // A car that lies on its roof comes to rest.
    const f32 upright = car.orientation.up.y;
    if (car.speed < 3.0f && (car.brake > 0.5f || upright < 0.0f)) velocity.x = velocity.z = 0.0f;
    if (upright < -0.75f && vec3_length(spin) < 0.5f) spin = {0.0f, 0.0f, 0.0f};
}

GAME_ROUTINE(0x800E2A3C, void, car_wheel_forces_and_sum)(CarRecord& car)
{
    car_compute_wheel_forces(car);
    car_sum_forces(car);
}

}
