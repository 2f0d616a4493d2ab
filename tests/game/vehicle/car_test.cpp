#include "game/core/devices/controllers.h"
#include "game/core/race_rules.h"
#include "game/vehicle/physics/car_body.h"
#include "game/vehicle/physics/pushes.h"
#include "game/vehicle/player.h"
#include "game/vehicle/upwards.h"
#include "tests/game/game.h"

#include <cstring>
#include <random>

using namespace game;

const Global<f32> belt_speed{0x801243C8};

namespace models {

using namespace game;
constexpr Section section = Section::Added;

MODEL(0x80900200, void, moving_object_velocity)(s32 object, Vec3& velocity)
{
    velocity = {3.0f * f32(object), 0.0f, 4.0f * f32(object)};
}
MODEL(0x80900204, void, car_ground_contact)(CarRecord&) {}
MODEL(0x80900208, void, car_pose_step)(CarRecord&) {}
MODEL(0x8090020C, void, wheel_orientation_update)
(const Vec3& velocity, const Vec3&, const Vec3&, f32 steer_angle, const Mat3&, const Mat3&, Mat3&, Vec3& contact_velocity)
{
    contact_velocity = velocity;
    contact_velocity.x += steer_angle * velocity.z;
}
MODEL(0x80900210, void, wheel_contact_update)
(CarRecord& car, const Vec3& contact_velocity, const Mat3&, CarWheelState&, f32 torque, Vec3& force, f32 compression,
 f32 across, f32 spring, f32 anti_roll, f32, f32, s32, f32 scale)
{
    const f32 load = compression > 0.0f ? spring * compression + anti_roll * (compression - across) : 0.0f;
    force = Vec3{-contact_velocity.x * load * car.grip, load, torque} * scale;
}

}

static std::minstd_rand random_number;
static f32 random(f32 range) { return range * (2 * f32(random_number()) / f32(random_number.max()) - 1); }
static Vec3 random_vector(f32 range) { return {random(range), random(range), random(range)}; }
static Vec3 mirrored(const Vec3& v) { return {-v.x, v.y, v.z}; }
static Vec3 mirrored_spin(const Vec3& v) { return {v.x, -v.y, -v.z}; }

static std::string show(const Vec3& v)
{
    char text[64];
    std::snprintf(text, sizeof text, "(%.2f %.2f %.2f)", v.x + 0.0, v.y + 0.0, v.z + 0.0);
    return text;
}

static const Ptr<CarPhysicsParams> physics{free_memory};
static const Ptr<TrackPolygon> belt{free_memory + 0x200};

class Cars : public Game {
protected:
    void SetUp() override
    {
        using namespace models;
        Game::SetUp();
        model(moving_object_velocity, model_moving_object_velocity);
        model(car_ground_contact, model_car_ground_contact);
        model(car_pose_step, model_car_pose_step);
        model(wheel_orientation_update, model_wheel_orientation_update);
        model(wheel_contact_update, model_wheel_contact_update);
        gravity = 32.2f;
        physics->inverse_inertia = {1.0f / 1800, 1.0f / 2000, 1.0f / 500};
        physics->anti_roll = 400.0f;
        for (s32 w = 0; w < 4; ++w) {
            physics->spring[w] = 2500.0f;
            physics->mount[w] = {w & 1 ? 2.6f : -2.6f, -1.5f, w < 2 ? 4.5f : -4.5f};
        }
    }
};

// Stands still on its springs.
static void reset(CarRecord& car)
{
    std::memset(static_cast<void*>(&car), 0, sizeof car);
    car.physics = physics;
    car.drivetrain = Ptr<CarDrivetrainParams>(free_memory + 0x100);
    car.orientation = {{1.0f, 0.0f, 0.0f}, {0.0f, 1.0f, 0.0f}, {0.0f, 0.0f, 1.0f}};
    car.weight = 3000.0f;
    car.mass = 3000.0f / 32.2f;
    car.tick_length = 0.1f;
    car.grip = 0.01f;
    for (f32& compression : car.compression) compression = 0.3f;
}

TEST_F(Cars, MoveByWhatActsOnThem)
{
    belt_speed = 2.0f;
    track_polygons = belt;
    belt->push = 5 << push_strength_shift | push_strongly;
    belt->frame[0][0] = 16384;

    // The forward speed of 0.03 is the drag at exactly no speed, which pushes.
    const struct {
        const char* what;
        void (*prepare)(CarRecord& car);
        const char* velocity_spin_position;
    } cases[] = {
        {"rests", [](CarRecord&) {}, "(0.00 0.00 0.03)(0.00 0.00 0.00)(0.00 0.00 0.00)"},
        {"falls",
         [](CarRecord& car) {
             for (f32& compression : car.compression) compression = -1.0f;
         },
         "(0.00 -3.22 0.03)(0.00 0.00 0.00)(0.00 0.00 0.00)"},
        {"stands on a belt", [](CarRecord& car) { car.push_zone = belt; }, "(0.00 0.00 0.03)(0.00 0.00 0.00)(8.00 0.00 0.00)"},
        {"is too fast",
         [](CarRecord& car) { car.velocity.z = 400.0f, car.angular_velocity.y = 1.0f, car.external_torque.y = 9e9f; },
         "(0.00 0.00 300.00)(0.00 1.00 0.00)(0.00 0.00 0.00)"},
        {"slides on its roof",
         [](CarRecord& car) {
             car.orientation.up.y = -1.0f, car.mass = 0.0f, car.velocity.x = 2.0f, car.angular_velocity.y = 0.4f;
             for (f32& compression : car.compression) compression = 0.0f;
         },
         "(0.00 0.00 0.00)(0.00 0.00 0.00)(0.00 0.00 0.00)"},
    };
    CarRecord& car = cars[0];
    for (const auto& test : cases) {
        reset(car);
        test.prepare(car);
        car_wheel_step(car);
        const std::string result = show(car.velocity) + show(car.angular_velocity) + show(car.world_position);
        EXPECT_EQ(result, test.velocity_spin_position) << test.what;
    }
}

TEST_F(Cars, DoTheSameInAMirroredWorld)
{
    CarRecord &car = cars[0], &other = cars[1];
    players[0].input = players[1].input = address_of(player_inputs[0]);
    for (s32 i = 0; i < 1000; ++i) {
        reset(car);
        car.velocity = random_vector(99.0f);
        car.angular_velocity = random_vector(2.0f);
        car.external_force = random_vector(2000.0f);
        car.external_torque = random_vector(2000.0f);
        car.steering = random(1.0f);
        car.steer_angle = random(0.3f);
        car.speed = random(200.0f);
        car.air_steering = 20.0f;
        car.air_steering_button = i & 1;
        car.rear_wheels_linked = i & 2;
        car.drone = i & 4;
        player_inputs[0].input.stick = {random(1.0f), random(1.0f)};
        const f32 height = random(10.0f);
        for (s32 w = 0; w < 4; ++w) {
            car.collision_force[w] = random_vector(2000.0f);
            car.wheel_torque[w] = random(900.0f);
            car.clearance[w] = height;
            car.compression[w] = random(0.5f) - height;
        }

        other = car;
        other.index = 1;
        other.velocity = mirrored(car.velocity);
        other.angular_velocity = mirrored_spin(car.angular_velocity);
        other.external_force = mirrored(car.external_force);
        other.external_torque = mirrored_spin(car.external_torque);
        other.steering = -car.steering;
        other.steer_angle = -car.steer_angle;
        for (s32 w = 0; w < 4; ++w) {
            other.collision_force[w] = mirrored(car.collision_force[w ^ 1]);
            other.wheel_torque[w] = car.wheel_torque[w ^ 1];
            other.compression[w] = car.compression[w ^ 1];
        }

        track_mirror_flag = 0;
        car_wheel_step(car);
        track_mirror_flag = 1;
        car_wheel_step(other);
        const Vec3 velocity = mirrored(other.velocity), spin = mirrored_spin(other.angular_velocity);
        const f32 difference = vec3_length(car.velocity - velocity) + vec3_length(car.angular_velocity - spin);
        EXPECT_TRUE(difference < 0.001f) << show(velocity) + show(spin);
    }
}

TEST_F(Game, ABoxPushesACarOutOfTheSideThatItFaces)
{
    const Mat3 straight{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    std::ranges::copy(std::array{7.0f, 9000.0f, 0.01f, 10.0f, 2000.0f, 3000.0f, 20.0f, 4000.0f, 5000.0f, 1.0f},
                      &*Ptr<f32>(0x801247FC));
    const Ptr<PushingBox> box{free_memory};
    box->left = -2, box->right = 2, box->front = 4, box->back = -4, box->mass = 30;
    const PushingObject object{box, straight, {100, 0, 0}, {0, 0, 5}};

    const struct {
        Vec3 place, contact;
        bool was_wrecked;
        Vec3 force;
        bool wrecks;
    } cases[] = {
        {{100, 0, 9}, {1, 0, 1}, false, {0, 0, 18000}, true},     // by the square of its depth
        {{100, 0, 9}, {1, 0, 3.5f}, false, {0, 0, 4000}, false},  // but never less than this
        {{100, 0, 9}, {1, 0, 0}, false, {0, 0, 50}, false},       // by their speeds alone
        {{95, 0, 0}, {-0.5f, 0, 1}, false, {-11250, 0, 0}, true},
        {{100, 0, 0}, {1, 0, 1}, true, {0, 9000, 0}, true},  // a wreck inside is thrown out
    };
    for (const auto& expected : cases) {
        CarRecord& car = cars[0];
        car.shown_orientation = straight;
        car.shown_position = expected.place;
        car.external_force = {0, 0, 0};
        car.collision_mass = 30, car.crash_force = 10000;
        car.wrecked = expected.was_wrecked;
        push_car_from_box(0, car, object, Vec3{0, 2, 0}, expected.contact);
        EXPECT_LT(vec3_length(car.external_force - expected.force), 1) << &expected - cases;
        EXPECT_EQ(bool(car.wrecked), expected.wrecks) << &expected - cases;
    }
}
