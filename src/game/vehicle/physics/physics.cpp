#include "game/vehicle/physics/physics.h"

#include "game/core/extras.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/vehicle/physics/car_body.h"
#include "game/vehicle/physics/drivetrain.h"
#include "game/vehicle/placement.h"
#include "game/vehicle/progress.h"

#include <algorithm>
#include <cmath>

namespace game {

constexpr Global<f32> finished_brake{0x801243F0}, race_over_brake{0x801243F4};
constexpr Global<f32> full_brake{0x801243F8};
constexpr Global<f32> brake_per_spin{0x801243FC};
constexpr Global<f32> seconds_per_minute{0x80124400}, turns_per_radian{0x80124404};

constexpr Global<f32[3]> impact_travels{0x80124394};
constexpr Global<f32> landing_share{0x801243A0};  // of the crash force, on one wheel
constexpr Global<f32> four_wheel_landing_discount{0x801243A4}, three_wheel_landing_discount{0x801243A8};
constexpr Global<f32> slow_rollover_upright{0x801243AC}, fast_rollover_upright{0x801243B0};

constexpr s16 stall_began = 1, stall_over = 3;

extern Routine<void(CarRecord& car)> car_apply_controls, car_check_crash;

// Brakes let go of a wheel that hardly turns, or it would swing to and fro.
static f32 brake_share(f32 spin)
{
    if (spin >= 10.0f) return 1.0f;
    if (spin <= -10.0f) return -1.0f;
    return std::abs(spin) >= 2.0f ? spin * brake_per_spin : 0.0f;
}

GAME_ROUTINE(0x800E3430, void, car_apply_controls)(CarRecord& car)
{
    car.steer_angle = car.steering * car.steering_lock;
    car.tick_length = car.tick_seconds;
    car.tick_rate = 1.0f / car.tick_seconds;
    car.clutch = car.clutch_pedal;
    car.throttle = car.throttle_pedal;
    car.brake = car.brake_pedal;

    const bool finished = all_cars_coast || players[car.index].finished;
    if (finished || race_finished) {
        car.throttle = 0.0f;
        car.clutch = 1.0f;
        car.brake = finished ? finished_brake : race_over_brake;
    }
    if (car.brake > full_brake) car.brake = 1.0f;

    car.requested_gear = car.wanted_gear;
    if (!car.automatic) car.gear = car.wanted_gear;
    if (car.last_tick < 0) {
        car.requested_gear = car.gear = neutral_gear;
        car.clutch = car.brake = 1.0f;
    }
    for (s32 w = 0; w < 4; ++w) car.wheel_torque[w] = car.brake * -car.brake_torque[w] * brake_share(car.wheel[w].spin);
}

// As the game does: only wheels that are hit harder than those before them are named.
static void note_impacts(CarRecord& car)
{
    car.impact = car.impact_wheels = 0;
    for (s32 w = 0; w < 4; ++w) {
        s32 level = 3;
        while (level > 0 && !(car.spring_travel[w] > impact_travels[level - 1])) --level;
        if (level <= car.impact) continue;
        car.impact = level;
        car.impact_wheels |= 1 << w;
    }
}

// What three or four wheels take is a landing, and counts less.
static f32 crash_strength(const CarRecord& car)
{
    const f32 strength = vec3_length(car.force);
    if (!(strength > car.crash_force)) return strength;

    s32 wheels = 0;
    f32 taken = 0.0f;
    for (const Vec3& force : car.wheel_force) {
        const f32 length = vec3_length(force);
        if (length > car.crash_force * landing_share) ++wheels, taken += length;
    }
    if (wheels < 3) return strength;
    return strength - taken * (wheels == 4 ? four_wheel_landing_discount : three_wheel_landing_discount);
}

// Above 0 when its roof is hit, and higher for each pair of wheels that stands in the air as on a car that lies on its back.
static s32 rollover_level(const CarRecord& car)
{
    if (std::ranges::none_of(car.collision_force, [](const Vec3& force) { return force.y < -700.0f; })) return 0;
    const auto raised = [&](Wheel w) { return car.clearance[w] > 3.0f && car.clearance[w] < 5.0f; };
    return 1 + (raised(FrontRight) && raised(RearLeft)) + (raised(FrontLeft) && raised(RearRight));
}

static void check_rollover(CarRecord& car)
{
    const s32 level = rollover_level(car);
    const f32 upright = car.orientation.up.y;
    const bool lies = level > 0 && upright < slow_rollover_upright && car.speed < 5.0f;
    car.rolls_over = level > 1 && car.speed >= 40.0f && upright < fast_rollover_upright;
    const bool wrecks = lies || (level > 1 && car.speed < (car.rolls_over ? 100.0f : 40.0f));
    if (!wrecks || car.wrecked) return;

    post_mode_player_event(car.index, car.index, -1);
    car.wrecked = 1;
}

GAME_ROUTINE(0x800E0B20, void, car_check_crash)(CarRecord& car)
{
    if (players[car.index].race_state != RaceState::Races) return;
    note_impacts(car);

    const bool crashes =
        crash_strength(car) > car.crash_force || car.speed > 400.0f || std::abs(car.angular_velocity.y) > 10.0f;
    const bool spared =
        race_mode == RaceMode::Battle || (car.driver == Driver::Player && players_never_wreck && extras_change_driving());
    if (crashes && !spared && !car.wrecked) car.wrecked = 1;
    check_rollover(car);
}

static void note_stall(CarRecord& car)
{
    const bool stalls = !car.automatic && car.throttle > 0.5f && std::abs(car.shown_engine_speed) < 600;
    if (stalls && car.stall_state == 0) car.stall_state = stall_began;
    if (!stalls && car.stall_state != 0) car.stall_state = stall_over;
}

static void widen(Vec3& least, Vec3& most, const Vec3& v)
{
    least = {std::min(least.x, v.x), std::min(least.y, v.y), std::min(least.z, v.z)};
    most = {std::max(most.x, v.x), std::max(most.y, v.y), std::max(most.z, v.z)};
}

GAME_ROUTINE(0x800E3724, void, car_physics_step)(CarRecord& car)
{
    car_apply_controls(car);
    if (car.wrecked || players[car.index].race_state != RaceState::Races)
        car.steer_angle = car.clutch = car.brake = car.throttle = 0.0f;

    car_drivetrain_step(car);
    car_wheel_step(car);
    car_check_crash(car);

    car.shown_engine_speed = truncate(seconds_per_minute * car.engine_speed * turns_per_radian);
    note_stall(car);
    if (car.driver == Driver::Player) {
        widen(car.least_external_force, car.most_external_force, car.external_force);
        for (const Vec3& force : car.collision_force) widen(car.least_collision_force, car.most_collision_force, force);
    }
    car.last_external_force = car.external_force;
    car.external_force = car.external_torque = {};
}

}
