// Cars that touch push each other apart. For that each is a row of balls, which slide off one another and never hook.

#include "game/core/race_rules.h"
#include "game/vehicle/car_update.h"
#include "game/vehicle/physics/car_body.h"
#include "game/vehicle/player.h"
#include "game/vehicle/upwards.h"
#include "game/vehicle/weapons.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace game {

// The shares of their closing speed and of their overlap that two cars lose in a tick.
constexpr f32 closing_share = 0.6f, overlap_share = 0.03f;
constexpr f32 turning_share = 0.25f;  // of the turn that a blow would really give, so that a nudge doesn't end a race

namespace {

struct Touch {
    f32 overlap = 0.0f;
    Vec3 direction{};  // in the world, from the first car to the second
    f32 first_lever = 0.0f, second_lever = 0.0f;
};

}

static bool is_solid(const CarRecord& car)
{
    return car.in_race && car.moves && !(car.state & car_blinks) && players[car.index].race_state == RaceState::Races;
}

static f32 half_width(const CarRecord& car) { return std::abs(car.corner[FrontLeft].x); }

// How far before the car's middle they lie.
static std::array<f32, 3> balls_of(const CarRecord& car)
{
    return {car.corner[FrontLeft].z - half_width(car), 0.0f, car.corner[RearLeft].z + half_width(car)};
}

static Touch deepest_touch(const CarRecord& first, const CarRecord& second)
{
    Touch deepest;
    const Vec3 between = second.world_position - first.world_position;
    if (vec3_length(between) > first.radius + second.radius) return deepest;

    for (const f32 first_lever : balls_of(first))
        for (const f32 second_lever : balls_of(second)) {
            Vec3 direction = between + second.orientation.forward * second_lever - first.orientation.forward * first_lever;
            const f32 overlap = half_width(first) + half_width(second) - vec3_normalize_in_place(direction);
            if (overlap > deepest.overlap) deepest = {overlap, direction, first_lever, second_lever};
        }
    return deepest;
}

// Never up or down, where one car would climb the other.
static void strike(CarRecord& car, const Vec3& impulse, f32 lever)
{
    Vec3 force = into_axes(impulse * car.tick_rate, car.orientation);
    force.y = 0.0f;
    car.external_force += force;
    car.external_torque += cross(force, {0.0f, 0.0f, lever * turning_share});
}

// Two cars touch for many ticks, so a ram needs some time before it hurts again.
static void use_ram(const CarRecord& car, const CarRecord& other, const Vec3& direction)
{
    constexpr s32 damage = 400;
    constexpr f32 least_cosine = 0.7f, seconds_between_blows = 0.75f;
    PlayerRecord& player = players[car.index];
    if (player.weapon != weapon::ram || player.ammunition <= 0 || player.cooldown > 0) return;
    if (dot(direction, car.orientation.forward) < least_cosine || other.wrecked ||
        car_teams[car.index] == car_teams[other.index])
        return;
    battle::apply_player_damage(player, players[other.index], damage);
    player.ammunition -= 1;
    player.cooldown = seconds_between_blows;
}

static void collide(CarRecord& first, CarRecord& second)
{
    const Touch touch = deepest_touch(first, second);
    if (touch.overlap == 0.0f) return;

    const f32 closing = dot(first.world_velocity - second.world_velocity, touch.direction);
    const f32 change = std::max(closing * closing_share + touch.overlap * overlap_share * first.tick_rate, 0.0f);
    const f32 shared_mass = first.collision_mass * second.collision_mass / (first.collision_mass + second.collision_mass);
    strike(first, touch.direction * (-change * shared_mass), touch.first_lever);
    strike(second, touch.direction * (change * shared_mass), touch.second_lever);
    if (race_mode != RaceMode::Battle) return;
    use_ram(first, second, touch.direction);
    use_ram(second, first, touch.direction * -1);
}

GAME_STAND_IN(0x800D5050, void, refresh_active_cars)()
{
    if (race_mode == RaceMode::Ghost) return;
    for (s32 i = 0; i < most_cars; ++i)
        for (s32 j = i + 1; j < most_cars; ++j)
            if (is_solid(cars[i]) && is_solid(cars[j])) collide(cars[i], cars[j]);
}

}
