// Moves cars by their velocities, and tells the frames where they are.

#include "game/core/clock.h"
#include "game/library/maths.h"
#include "game/library/rotations.h"
#include "game/vehicle/car_update.h"
#include "game/vehicle/drivers/controls.h"
#include "game/vehicle/physics/car_body.h"
#include "game/vehicle/player.h"
#include "game/vehicle/stand_in/car_build.h"

#include <algorithm>
#include <cmath>

namespace game {

// Of the corners with which a car touches the ground. Upright its belly takes what the springs can't. On its back it lies on the
// roof, with its wheels as high as the game's cameras and rules expect them there.
constexpr f32 belly_height = 0.7f, roof_height = 2.9f;

constexpr f32 fastest_spin = 8.0f;  // from 10 on a spin wrecks a car, and its damping overshoots

static void turn(Mat3& axes, const Vec3& angles)
{
    mat3_rotate_x(angles.x, axes);
    mat3_rotate_y(angles.y, axes);
    mat3_rotate_z(angles.z, axes);
}

void square_up(Mat3& axes)
{
    vec3_normalize_in_place(axes.forward);
    axes.right = cross(axes.up, axes.forward);
    vec3_normalize_in_place(axes.right);
    axes.up = cross(axes.forward, axes.right);
}

void carry_contact_points(CarRecord& car)
{
    const f32 height = std::lerp(belly_height, roof_height, std::clamp(-2 * car.orientation.up.y, 0.0f, 1.0f));
    for (s32 w = 0; w < 4; ++w) {
        car.corner[w].y = height;
        car.world_mount[w] = car.world_position + out_of_axes(car.physics->mount[w], car.orientation);
        car.world_corner[w] = car.world_position + out_of_axes(car.corner[w], car.orientation);
    }
}

GAME_STAND_IN(0x800D0424, void, car_pose_step)(CarRecord& car)
{
    car.last_world_position = car.world_position;
    car.world_acceleration = out_of_axes(car.acceleration, car.orientation);
    car.world_velocity = out_of_axes(car.velocity, car.orientation);
    car.world_position += car.world_velocity * car.tick_length;

    const f32 spin = vec3_length(car.angular_velocity);
    if (spin > fastest_spin) car.angular_velocity *= fastest_spin / spin;
    const Vec3 angles = car.angular_velocity * car.tick_length;
    turn(car.orientation, angles);
    square_up(car.orientation);  // rounding would wear it out of shape in a long race
    car.rotation += angles;

    car.velocity = into_axes(car.world_velocity, car.orientation);  // it keeps its direction while the car turns
    carry_contact_points(car);
}

// With the pose too, so that computer drivers see the same however often frames come.
GAME_STAND_IN(0x800D4D84, void, car_store_tick_outputs)(s32 index, f32)
{
    CarRecord& car = cars[index];
    car.shown_acceleration = car.tick_acceleration = car.world_acceleration;
    car.shown_velocity = car.tick_velocity = car.world_velocity * car.tick_scale;
    car.shown_position = car.tick_position = car.world_position;
    car.shown_orientation = car.orientation;
    car.shown_speed = truncate(4.0f * car.speed);
    std::ranges::copy(car.compression, car.shown_compression);

    // A shadow lies a foot above what these heights count from, and would float through the wheels.
    constexpr f32 below_the_ground = 0.85f;
    for (s32 wheel = 0; wheel < 4; ++wheel) car.shown_height[wheel] = car.clearance[wheel] + below_the_ground;
}

GAME_STAND_IN(0x800D4EF4, void, cars_extrapolate_render_pose)(f32 time)
{
    for (s32 i = 0; i < most_cars; ++i) {
        CarRecord& car = cars[i];
        if (!car.in_race || players[i].race_state >= RaceState::OutOfRace) continue;
        const f32 seconds = (time - car.time) * car.tick_scale;
        car.shown_position = car.world_position + car.world_velocity * seconds;
        car.shown_orientation = car.orientation;
        turn(car.shown_orientation, car.angular_velocity * seconds);
    }
}

GAME_STAND_IN(0x800CED3C, void, retired_car_step)(CarRecord& car)
{
    car.velocity = car.world_velocity = car.angular_velocity = car.world_acceleration = {};
    car_store_tick_outputs(car.index, car.time);
}

GAME_STAND_IN(0x800D1248, void, car_scripted_motion_start)(CarRecord& car)
{
    if (car.scripted_request != begins_scripted_motion) return;
    car.scripted_request = 0;
    if (car.scripted_step >= 0) return;
    car.scripted_step = 0;
    car.scripted_start = car.world_position;
}

// Lifts the car, turns it round once and sets it down where it was. What takes cars over in other ways, the cartridge brings.
GAME_STAND_IN(0x800D000C, void, car_scripted_motion_step)(CarRecord& car)
{
    constexpr s32 ticks = 120;
    constexpr f32 half_turn = 3.14159265f, height = 20.0f;
    if (!(car.tick_seconds > 0.0f)) return;

    const s32 passed = std::max(rounded(car.tick_seconds / seconds_per_tick), 1), before = car.scripted_step;
    const s32 step = std::min(before + passed, ticks);
    const Vec3 place = car.scripted_start + Vec3{0.0f, height * game_sinf(half_turn * f32(step) / ticks), 0.0f};
    car.tick_length = car.tick_seconds;
    car.velocity = into_axes((place - car.world_position) * (1.0f / car.tick_length), car.orientation);
    car.angular_velocity = {0.0f, 2.0f * half_turn * f32(step - before) / ticks / car.tick_length, 0.0f};
    car_pose_step(car);

    car.scripted_step = step < ticks ? step : -1;
    if (step == ticks) car.velocity = car.world_velocity = car.angular_velocity = {};
}

}
