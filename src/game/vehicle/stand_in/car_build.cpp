// Makes a car from its type and its driver's choices, and stands it on the track. Its twin builds from tables of its own.

#include "game/vehicle/stand_in/car_build.h"

#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/track/queries.h"
#include "game/track/sections.h"
#include "game/vehicle/car_update.h"
#include "game/vehicle/placement.h"
#include "game/vehicle/slots.h"
#include "game/vehicle/stand_in/progress.h"
#include "game/vehicle/upwards.h"

#include <algorithm>
#include <ranges>

namespace game {

namespace {

struct Tyres {
    f32 road_grip;   // a share of the type's
    f32 loose_grip;  // 1 would not be slowed by loose ground
};

}

constexpr Tyres tyre_kinds[] = {{1.0f, 0.5f}, {1.02f, 0.4f}, {1.04f, 0.3f}, {0.98f, 0.65f}, {0.96f, 0.8f}};
constexpr f32 chassis_weights[] = {1.0f, 0.97f, 0.94f, 1.04f, 1.08f, 1.12f};

constexpr f32 usual_gravity = 32.2f;

// A wall wrecks only what runs fast and straight into it. The game lets it strike a light car harder than a heavy one.
constexpr f32 usual_crash_force = 450000.0f, usual_weight = 3000.0f;

constexpr f32 usual_air_steering = 40.0f, acrobatic_air_steering = 75.0f;

constexpr f32 grid_half_width = 6.0f, grid_row_length = 20.0f;

// The players' handicap is how easily a blow wrecks them: never, seldom or as usual. Where none can be chosen, its level is 0.
static f32 resistance_to_blows(const CarRecord& car)
{
    constexpr f32 by_level[] = {1000.0f, 1.8f, 1.0f};
    const bool has_choice = race_mode == RaceMode::Single || race_mode == RaceMode::Practice;
    if (!has_choice || player_count < 2 || !players[car.index].input) return 1.0f;
    return by_level[std::clamp<s32>(race_damage_level, 0, 2)];
}

// Gravity changes how cars fly, and not how fast they lap, for all laps count in the same records. A heavy car's wheels leave the
// ground less often, for which it holds a little less.
static f32 grip_by_gravity()
{
    const f32 lightness = usual_gravity / gravity;
    return lightness + 0.15f * (lightness - 1.0f);
}

static const CarBuild& build_of(const CarRecord& car) { return *car.physics.as<CarBuild>(); }
static const Tyres& tyres_of(const CarRecord& car) { return tyre_kinds[u8(car.tyres) % std::size(tyre_kinds)]; }

f32 tyre_grip(const CarRecord& car, const CarWheelState& wheel)
{
    const s64 w = &wheel - car.wheel;
    const f32 grip = w <= FrontRight ? build_of(car).front_grip : build_of(car).rear_grip;
    return grip * grip_by_gravity() * (is_loose(car.surface[w]) ? 0.6f + 0.4f * car.grip : tyres_of(car).road_grip);
}

// Each tick goes on from this. It may have become no number; all else is worked out anew.
static void stop(CarRecord& car)
{
    car.velocity = car.angular_velocity = car.rotation = {};
    car.world_velocity = car.world_acceleration = car.world_gravity = {};
    car.external_force = car.last_external_force = car.external_torque = {};
    car.most_collision_force = car.least_collision_force = car.most_external_force = car.least_external_force = {};
    car.speed = car.axle_speed = car.engine_speed = 0.0f;
    car.gear = neutral_gear;
    car.steered_in_air = 0;
    for (s32 w = 0; w < 4; ++w) {
        car.wheel[w].spin = 0.0f;
        car.wheel[w].state = 0;
        car.wheel_force[w] = {};
        car.clearance[w] = 0.0f;
        car.surface[w] = Surface::Road;
        car.ground_cell[w] = nullptr;
        car.ground_polygon[w] = car.ground_look[w] = car.ground_pace[w] = car.ground_id[w] = 0;
    }
    car.wrecked = car.rolls_over = car.reset_by_button = car.reset_by_surface = 0;
    car.scripted_step = -1;
    car.next_shift_time = 0.0f;
    car.state = start_state_of(car.index);  // its smoke, and a skid mark that still grew, would lead here from its old place
}

// A blow on a corner acts at its wheel's mount, and these cars have their left wheels where a body is measured on the right.
void shape_body(CarRecord& car)
{
    measure_body(car);
    for (Vec3& corner : car.corner) corner.x *= -1;
}

static void assemble(CarRecord& car)
{
    car.physics = car_physics_params[car.type];
    CarBuild& build = *car.physics.as<CarBuild>();
    car.drivetrain = address_of(build.drivetrain);
    car.torque_table = build.torque_table;
    const f32 weight = build.weight * chassis_weights[u8(car.chassis) % std::size(chassis_weights)];
    car.weight = weight * (gravity / usual_gravity);
    car.mass = car.collision_mass = weight / usual_gravity;
    car.crash_force = usual_crash_force * usual_weight / weight * resistance_to_blows(car);
    car.grip = tyres_of(car).loose_grip;
    car.steering_lock = build.steering_lock;
    car.steering_assist = build.steering_assist;
    car.air_steering = race_mode == RaceMode::Tricks && trick_variant ? acrobatic_air_steering : usual_air_steering;
    car.drive_follows_load = car.rear_wheels_linked = 1;
    car.inverse_axle_inertia = 0.33f;
    for (s32 w = 0; w < 4; ++w) {
        car.wheel[w].radius = build.wheel_radius;
        car.wheel[w].inverse_inertia = 2.0f * car.inverse_axle_inertia;
        car.brake_torque[w] = w <= FrontRight ? build.front_brake : build.rear_brake;
    }
    shape_body(car);
}

// Only a race lines up. In an arena and in the demonstration each car has a place of its own already.
static void line_up(CarRecord& car)
{
    if (state_flags & state_demo_race) {
        const RouteState& following = players[car.index].following;
        route_point_frame(false, following.point, following.list, car.start_orientation);
    } else if (!races_in_arena()) {
        const Mat3& axes = car.start_orientation;
        car.start_position += axes.right * (car.grid_place % 2 ? grid_half_width : -grid_half_width);
        car.start_position -= axes.forward * (grid_row_length * f32(car.grid_place / 2 + 1));
        find_player_list_point(car, main_route, track_sections->sections[car.section].main_point);
    }
}

// Where it was wrecked, it would come back before the same guns.
static s32 loneliest_point(const CarRecord& car)
{
    const auto room_at = [&](s32 point) {
        f32 room = std::numeric_limits<f32>::max();
        for (s32 other = 0; other < car_count; ++other)
            if (other != car.index)
                room = std::min(room, vec3_length(cars[other].world_position - track_routes->main_points[point].place()));
        return room;
    };
    return std::ranges::max(std::views::iota(0, s32(track_routes->main_point_count)), {}, room_at);
}

static void return_to_route(CarRecord& car)
{
    const s32 point = race_mode == RaceMode::Battle ? loneliest_point(car) : nearest_allowed_point(car, car.start_position);
    car.start_position = track_routes->main_points[point].place();
    route_point_frame(false, point, main_route, car.start_orientation);
    find_player_list_point(car, main_route, point);
    car.start_time = car.time;
    car.state |= car_blinks;  // and nothing hits it, for another car may stand there

    PlayerRecord& player = players[car.index];
    if (std::exchange(player.wreck_time, 0.0f) == 0.0f) return;
    player.reset_event = ResetEvent::Ended;
    player.health = full_health;
    if (race_mode == RaceMode::Battle) battle::reset_player_mode_fields(car.index);
}

static void stand_on_ground(CarRecord& car)
{
    Vec3 place = car.start_position, ground = place;
    Mat3 frame = car.start_orientation;
    track_ground_probe(place, ground, frame);
    car.orientation = {.right = {}, .up = frame.up, .forward = car.start_orientation.forward};
    car.orientation.forward -= frame.up * dot(car.orientation.forward, frame.up);
    square_up(car.orientation);

    const f32 sag = car.weight / 4.0f / car.physics->spring[FrontLeft];
    car.world_position = car.last_world_position = ground - frame.up * (car.physics->mount[FrontLeft].y + sag);
    carry_contact_points(car);
    std::ranges::copy(car.world_corner, car.last_world_corner);
}

GAME_STAND_IN(0x800D3B28, void, collide_car_with_world)(CarRecord& car)
{
    stop(car);
    assemble(car);
    if (car.grid_place < most_cars) line_up(car);
    else return_to_route(car);
    stand_on_ground(car);
    car.moves = car.wanted_gear = 1;
    car_store_tick_outputs(car.index, car.time);

    // The cameras are set up before a frame has copied the car.
    players[car.index].position = car.world_position;
    players[car.index].orientation = car.orientation;
}

}
