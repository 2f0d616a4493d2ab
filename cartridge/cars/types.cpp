// The thirteen types of car, and what can be chosen for them. They share one frame and differ in weight, power, grip and parts.

#include "cartridge/cars/frame.h"
#include "cartridge/data.h"
#include "game/vehicle/physics/drivetrain.h"
#include "game/vehicle/stand_in/car_build.h"

#include <cmath>

namespace cartridge {

using namespace game;

namespace {

// All but the weight are shares of a middling car's.
struct Type {
    f32 weight;
    f32 power;
    f32 drag;
    f32 grip;
    f32 agility;  // how far its tail swings out
    f32 stiffness;
    struct {
        s8 tuning, engine, tyres, chassis;
    } parts;  // which alone decide on the bars that are shown of a car
};

}

// None is the best on every track: fast ones are for the strong, winding ones for those that grip or weigh little.
// Over all of them their laps differ by a hundredth.
constexpr Type types[car_types] = {
    {3000, 1.07f, 1.00f, 1.04f, 1.00f, 1.00f, {0, 4, 1, 0}}, {2600, 0.89f, 1.02f, 1.04f, 1.10f, 1.05f, {2, 1, 1, 1}},
    {3400, 1.31f, 1.05f, 1.00f, 1.25f, 0.90f, {0, 6, 0, 4}}, {2800, 1.11f, 0.78f, 1.05f, 0.90f, 1.10f, {1, 7, 2, 0}},
    {3200, 1.00f, 1.12f, 0.98f, 0.75f, 1.00f, {2, 2, 4, 3}}, {3600, 1.25f, 1.22f, 1.03f, 0.85f, 0.85f, {0, 3, 3, 5}},
    {2500, 0.80f, 1.05f, 1.04f, 1.15f, 1.15f, {0, 0, 2, 2}}, {3300, 1.24f, 1.00f, 1.00f, 1.35f, 0.95f, {1, 5, 0, 5}},
    {2900, 1.02f, 0.74f, 0.95f, 0.95f, 1.10f, {1, 8, 0, 1}}, {3100, 1.03f, 1.05f, 1.00f, 0.80f, 1.05f, {0, 3, 3, 3}},
    {3700, 1.30f, 1.20f, 0.98f, 1.00f, 0.90f, {2, 4, 3, 4}}, {2700, 0.93f, 0.95f, 1.01f, 1.10f, 1.15f, {2, 3, 1, 1}},
    {2800, 1.04f, 0.88f, 1.04f, 1.00f, 1.20f, {0, 6, 2, 1}},
};

constexpr CarBodySize body_size{.front = 6.6f, .rear = 6.6f, .side = 3.1f, .top = 2.0f};

// Between an engine that brakes and one at full throttle.
static Ptr<TorqueTable> put_torque_table()
{
    constexpr f32 full[TorqueTable::columns] = {220, 340, 400, 430, 440, 425, 385, 310, 170, 0, -70, -140};
    const Ptr<TorqueTable> table = free_room<TorqueTable>();
    for (s32 row = 0; row < TorqueTable::rows; ++row)
        for (s32 column = 0; column < TorqueTable::columns; ++column)
            table->torque[row][column] =
                std::lround(std::lerp(-25 - 9 * f32(column), full[column], f32(row) / (TorqueTable::rows - 1)));
    return table;
}

static void build_physics(CarPhysicsParams& physics, const Type& type, Ptr<f32> hub_height)
{
    const f32 size = type.weight / types[0].weight;
    physics.inverse_inertia = Vec3{1.0f / 2200, 1.0f / 2000, 1.0f / 900} * (1 / size);
    physics.anti_roll = 1200 * size * type.stiffness;
    physics.air_drag = 0.028f * type.drag;
    physics.rolling_drag = 10;
    for (s32 w = 0; w < 4; ++w) {
        physics.spring[w] = 2500 * size * type.stiffness;
        physics.damping_in[w] = 330 * size;
        physics.damping_out[w] = 420 * size;
        physics.hub_height[w] = hub_height;
        physics.mount[w] = {w % 2 ? half_track : -half_track, mount_height, w <= FrontRight ? half_wheelbase : -half_wheelbase};
    }
    physics.inverse_engine_inertia = 6;
    physics.engine_per_wheel_speed = 1;
    physics.clutch_torque = 700;
    physics.upshift_speed = 720;
    physics.downshift_speed = 400;
}

static void build_car(CarBuild& build, const Type& type)
{
    const f32 size = type.weight / types[0].weight;
    CarDrivetrainParams& drivetrain = build.drivetrain;
    drivetrain.rear_independence = 0.5f;
    drivetrain.torque_scale = drivetrain.clutch_scale = type.power;
    drivetrain.final_drive = 3.9f;
    drivetrain.shift_scale = drivetrain.skid_threshold_scale = 1;
    drivetrain.stability = 2 * size;

    build.weight = type.weight;
    build.wheel_radius = wheel_radius;
    build.front_grip = 1.7f * type.grip;
    build.rear_grip = 2.3f * type.grip;
    build.front_brake = 1200 * size;
    build.rear_brake = 900 * size;
    build.steering_lock = 0.42f;
    build.steering_assist = 0.4f * type.agility * size;
}

// An odd transmission is shifted by hand. Each further pair has longer gears; each engine is a little stronger than the last.
static void put_type_choices()
{
    constexpr u32 transmissions = 16, engines = 9;
    constexpr f32 ratios[] = {-3, 0, 2.7f, 1.85f, 1.33f, 1};
    constexpr f32 tunings[] = {1, 0.97f, 1.03f};

    const auto gears = room<f32[std::size(ratios)]>(address_of(gear_ratio_table).address, transmissions);
    for (u32 row = 0; row < transmissions; ++row)
        for (u32 gear = 0; gear < std::size(ratios); ++gear) gears[row][gear] = ratios[gear] * (1 - 0.03f * f32(row / 2));

    const auto scales = room<f32[std::size(tunings)]>(address_of(torque_scale_table).address, engines);
    for (u32 engine = 0; engine < engines; ++engine)
        for (u32 tuning = 0; tuning < std::size(tunings); ++tuning)
            scales[engine][tuning] = tunings[tuning] + 0.005f * f32(engine);
}

// The same for the computer and for each player.
static void put_usual_parts()
{
    const auto tunings = room(car_tunings), engines = room(car_engines), tyres = room(car_tyres), chassis = room(car_chassis);
    for (u32 row = 0; row < car_tunings.size(); ++row)
        for (u32 type = 0; type < car_types; ++type) {
            const auto& parts = types[type].parts;
            tunings[row][type] = parts.tuning, engines[row][type] = parts.engine;
            tyres[row][type] = parts.tyres, chassis[row][type] = parts.chassis;
        }
}

static const Subject car_builds("car types", [] {
    const Ptr<TorqueTable> torque_table = put_torque_table();
    const Ptr<f32> hub_height = free_room<f32>();
    *hub_height = wheel_radius;

    const auto addresses = room(car_physics_params);
    const auto sizes = room(car_body_sizes);
    for (s32 i = 0; i < car_types; ++i) {
        const Ptr<CarBuild> build = free_room<CarBuild>();
        build_physics(build->physics, types[i], hub_height);
        build_car(*build, types[i]);
        build->torque_table = torque_table;
        addresses[i] = address_of(build->physics);
        sizes[i] = body_size;
    }
    put_type_choices();
    put_usual_parts();
});

}
