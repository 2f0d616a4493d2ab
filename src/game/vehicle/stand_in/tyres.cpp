// Springs and tyres. Recorded races are driven again with these formulas, so any change sends old ghosts off the road.

#include "game/library/maths.h"
#include "game/vehicle/physics/car_body.h"
#include "game/vehicle/physics/contact.h"
#include "game/vehicle/stand_in/car_build.h"
#include "game/vehicle/stand_in/steadying.h"

#include <algorithm>
#include <cmath>

namespace game {

constexpr f32 longest_travel = 3.0f, fastest_travel = 40.0f;

// At this speed the wheels turn half as far. A key knows only full lock, which would otherwise throw a fast car about.
constexpr f32 half_lock_speed = 110.0f;

// From this compression on a spring meets its buffer, which is so much stiffer and slower.
constexpr f32 buffer_travel = 0.65f, buffer_stiffness = 6.0f, buffer_damping = 3.0f;
constexpr f32 most_load = 12.0f;  // times the car's weight

// A tyre grips fully when it slides sideways by this share of its speed and a little more, or spins so much faster.
constexpr f32 side_slip_share = 0.12f, least_side_slip = 2.0f, full_spin_slip = 3.0f;

GAME_STAND_IN(0x800CF06C, void, car_ground_contact)(CarRecord& car)
{
    std::ranges::fill(car.collision_force, Vec3{});
    car.push_zone = nullptr;
    car_polygon_contact(car);

    for (s32 w = 0; w < 4; ++w) {
        Vec3 local{};
        wheel_ground_query(car, car.world_mount[w], local, car.surface[w], car.world_ground_frame[w], w);
        car.compression[w] = std::clamp(-local.y, -longest_travel, longest_travel);
        car.spring_travel[w] = std::max(car.compression[w], 0.0f);
        car.clearance_rate[w] = std::clamp((local.y - car.clearance[w]) * car.tick_rate, -fastest_travel, fastest_travel);
        car.clearance[w] = local.y;
        if (local.y > 0.0f) {
            car.surface[w] = Surface::None;
            car.ground_look[w] = ground_none;
        }
    }
    steady(car);
}

GAME_STAND_IN(0x800BCEE4, void, wheel_orientation_update)
(const Vec3& velocity, const Vec3& angular_velocity, const Vec3& mount, f32 steer_angle, const Mat3& orientation,
 const Mat3& ground_frame, Mat3& contact_frame, Vec3& contact_velocity)
{
    auto& [side, normal, heading] = contact_frame;
    normal = into_axes(ground_frame.up, orientation);
    const f32 angle = steer_angle * half_lock_speed / (half_lock_speed + std::abs(velocity.z));
    heading = {game_sinf(angle), 0.0f, game_cosf(angle)};
    heading -= normal * dot(heading, normal);
    vec3_normalize_in_place(heading);
    side = cross(normal, heading);
    contact_velocity = into_axes(velocity + cross(mount, angular_velocity), contact_frame);
}

// Spins the wheel, and returns how hard it pushes. It reckons with the spin at the tick's end, or long ticks would make it swing.
static f32 roll(CarWheelState& wheel, f32 torque, f32 ground_speed, f32 most_force, f32 seconds)
{
    const f32 stiffness = most_force / full_spin_slip, radius = wheel.radius, yield = seconds * wheel.inverse_inertia;
    const f32 gripping_spin =
        (wheel.spin + yield * (torque + stiffness * radius * ground_speed)) / (1.0f + yield * stiffness * radius * radius);
    const f32 force = std::clamp(stiffness * (gripping_spin * radius - ground_speed), -most_force, most_force);
    wheel.spin += yield * (torque - force * radius);
    return force;
}

// A tyre holds sideways whatever it gives forwards, so neither throttle nor brake spins a car round.
GAME_STAND_IN(0x800BCBB8, void, wheel_contact_update)
(CarRecord& car, const Vec3& contact_velocity, const Mat3& contact_frame, CarWheelState& wheel, f32 torque, Vec3& force,
 f32 compression, f32 compression_across, f32 spring, f32 anti_roll, f32 damping_in, f32 damping_out, s32, f32)
{
    const auto [sideways, rising, forwards] = contact_velocity;
    const f32 buffered = std::max(compression - buffer_travel, 0.0f);
    const f32 damping = (rising < 0.0f ? damping_in : damping_out) * (buffered > 0.0f ? buffer_damping : 1.0f);
    const f32 springs =
        spring * (compression + buffer_stiffness * buffered) + anti_roll * (compression - std::max(compression_across, 0.0f));
    const f32 load = compression < 0.0f ? 0.0f : std::clamp(springs - damping * rising, 0.0f, most_load * car.weight);

    // Beyond its usual load a tyre gains only half as much grip, and a landing doesn't make it bite.
    const f32 usual_load = car.weight / 4.0f;
    const f32 pressure = std::min(load, (std::min(load, 3.0f * usual_load) + usual_load) / 2.0f);
    const f32 most_force = tyre_grip(car, wheel) * pressure;

    const f32 slip = sideways / (side_slip_share * std::abs(forwards) + least_side_slip);
    const f32 side_force = -most_force * std::clamp(slip, -1.0f, 1.0f);
    const f32 forward_force = roll(wheel, torque, forwards, most_force, car.tick_length);
    wheel.side_slip = load > 0.0f ? sideways : 0.0f;
    wheel.spin_slip = load > 0.0f ? wheel.spin * wheel.radius - forwards : 0.0f;
    force = out_of_axes({side_force, load, forward_force}, contact_frame);
}

}
