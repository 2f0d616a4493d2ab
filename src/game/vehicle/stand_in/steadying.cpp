#include "game/vehicle/stand_in/steadying.h"

#include "game/core/race_rules.h"
#include "game/vehicle/physics/car_body.h"

#include <algorithm>
#include <cmath>

namespace game {

namespace {

// Angular accelerations: for each radian that a car is tilted, and for each radian a second that it tilts.
struct Levelling {
    f32 stiffness, damping;
};

}

constexpr Levelling on_some_wheels{30.0f, 7.0f}, in_flight{5.0f, 3.0f};

// For each wheel on the ground, each unit of mass and each of speed. It grows with the speed as the steering assist does.
constexpr f32 turn_resistance = 0.36f;
constexpr f32 slow = 50.0f, fast = 100.0f;

// With the assist's torque against this one, the steering sets how fast a car turns, and it neither swings nor spins.
static void resist_turning(CarRecord& car, s64 wheels_down)
{
    car.external_torque.y -=
        turn_resistance * f32(wheels_down) * car.mass * std::clamp(car.speed, slow, fast) * car.angular_velocity.y;
}

static void level_with_ground(CarRecord& car, Levelling levelling)
{
    const s64 lowest = std::ranges::min_element(car.clearance) - car.clearance;
    const Vec3 tilt = cross(into_axes(car.world_ground_frame[lowest].up, car.orientation), {0.0f, 1.0f, 0.0f});
    const Vec3 change = tilt * levelling.stiffness - car.angular_velocity * levelling.damping;
    car.external_torque.x += change.x / car.physics->inverse_inertia.x;
    car.external_torque.z += change.z / car.physics->inverse_inertia.z;
}

// A blow from ahead would swing a car's nose into the wall and leave it standing there. Twice that torque, taken back, turns it
// along the wall instead.
static void glance_off_walls(CarRecord& car)
{
    for (const Wheel w : {FrontLeft, FrontRight}) {
        const Vec3& blow = car.collision_force[w];
        if (-blow.z > std::max(std::abs(blow.x), std::abs(blow.y)))
            car.external_torque.y -= 2.0f * blow.z * car.physics->mount[w].x;
    }
}

void steady(CarRecord& car)
{
    const s64 wheels_down = 4 - std::ranges::count(car.surface, Surface::None);
    resist_turning(car, wheels_down);
    glance_off_walls(car);

    // Wrecks tumble, and so may whoever does tricks.
    const bool flies_freely = wheels_down == 0 && (car.steered_in_air || race_mode == RaceMode::Tricks);
    if (wheels_down < 4 && !car.wrecked && !flies_freely) level_with_ground(car, wheels_down > 0 ? on_some_wheels : in_flight);
}

}
