#include "cartridge/image.h"
#include "game/core/devices/rumble.h"
#include "game/core/extras.h"
#include "game/core/series.h"
#include "game/library/rotations.h"
#include "game/race/snapshot.h"
#include "game/vehicle/car_update.h"
#include "game/vehicle/drivers/computer_driver.h"
#include "game/vehicle/drivers/pace.h"
#include "game/vehicle/drivers/recording.h"
#include "game/vehicle/physics/car_body.h"
#include "game/vehicle/physics/contact.h"
#include "game/vehicle/physics/drivetrain.h"
#include "tests/game/game.h"
#include "tests/game/vehicle/race.h"

#include <gmock/gmock.h>

#include <cmath>
#include <list>
#include <numbers>
#include <set>

namespace game {

extern Routine<void(CarRecord& car)> car_check_crash;

}

using namespace bare_race;
using cartridge::Face;
using cartridge::Layout;
using cartridge::Material;

namespace {

constexpr f32 degree = std::numbers::pi_v<f32> / 180;
constexpr f32 wall_z = 900;

s32 respawns;

void count_respawns(u8*, zarn_context* registers)
{
    respawns += Placement(registers->r[reg::a0]) == Placement::Respawn;
    car_track_step.run_body(*registers);
}

// An oval of 52 points with four gates, the same for all lanes. It owes nothing to the demonstration's tracks.
cartridge::File oval()
{
    std::vector<std::array<s32, 3>> points;  // x, z, speed
    for (const s32 side : {1, -1}) {
        for (s32 i = 0; i < 10; ++i) points.push_back({-300 * side, (60 * i - 300) * side, i < 6 ? 130 : 90});
        for (f32 angle = 0; angle < 179; angle += 11.25f)
            points.push_back({s32(std::lround(-300 * std::cos(angle * degree))) * side,
                              s32(std::lround(300 + 300 * std::sin(angle * degree))) * side, 80});
    }
    cartridge::File file;
    file.add<s16>(0, 0, 0, 0, 4, 0);
    for (const u32 gate : {0u, 10u, 26u, 36u}) {
        file.add<f32>(points[gate][0], 0, points[gate][1], 0, 0, gate < 26 ? 1 : -1)
            .add<s32>(10000)
            .add<u16>(gate == 0 ? 7 : 0);
        file.bytes.resize(file.size() + 50);
    }
    file.bytes.resize(sizeof(TrackSectionTable));
    file.add<u16>(points.size(), 0, 0, 0, 0, 0, 0, 0, points.size());
    for (const auto& [x, z, speed] : points) file.add<s16>(x, 0, z);
    for (s32 lane = 0; lane < lane_count; ++lane) {
        file.add<u16>(points.size(), 0, 0, 0);
        for (const auto& [x, z, speed] : points) file.add<s16>(x, 0, z).add<u8>(speed, 0);
    }
    return file;
}

// On a plain that ends at a wall.
class Race : public Game {
    std::list<Instead> changed;

protected:
    CarRecord* car;
    PlayerRecord* player;

    void SetUp() override
    {
        Game::SetUp();
        use(car_is_in_play);
        cartridge::write_to_memory();
        for (const RoutineBase* routine : sounds) changed.emplace_back(*routine, do_nothing);
        changed.emplace_back(car_track_step, count_respawns);
        respawns = 0;

        const Face plain{Material::Road, {{-1000, 0, -1000}, {1000, 0, -1000}, {1000, 0, 1000}, {-1000, 0, 1000}}};
        const Face wall{Material::Wall, {{-1000, -5, wall_z}, {1000, -5, wall_z}, {1000, 30, wall_z}, {-1000, 30, wall_z}}};
        build_track(cartridge::collision_file({plain, wall}), oval());
        open_menu_number = 1;  // so that the tests work the controls, and no controller
        car = &cars[0], player = &players[0];
        line_up(1, 0);
    }

    void TearDown() override
    {
        changed.clear();
        Game::TearDown();
    }

    void drive(f32 seconds, f32 throttle = 0, f32 steering = 0, f32 brake = 0)
    {
        car->throttle_pedal = throttle, car->steering = steering, car->brake_pedal = brake;
        for (s64 i = std::lround(seconds * second); i > 0; --i) tick();
    }

    // The plain is too short for that, so the car is held in its middle.
    void speed_up(f32 speed, s32 most_seconds = 20)
    {
        for (s32 i = 0; i < most_seconds * second && car->speed < speed; ++i) {
            car->world_position.x = car->world_position.z = 0;
            drive(1.0f / second, 1);
        }
    }

    void weigh_cars(f32 factor)
    {
        gravity *= factor;
        for (s32 i = 0; i < car_count; ++i) car_track_step(Placement::Start, i);
    }

    void let_time_pass() { drive(5.5f); }  // before that no car is brought back
    f32 slide() const { return std::abs(std::atan2(car->velocity.x, car->velocity.z)); }
};

f32 energy_of(const CarRecord& car)
{
    f32 twice = car.mass * dot(car.velocity, car.velocity);
    twice += car.angular_velocity.y * car.angular_velocity.y / car.physics->inverse_inertia.y;
    for (const CarWheelState& wheel : car.wheel) twice += wheel.spin * wheel.spin / (2 * car.inverse_axle_inertia);
    return twice / 2;
}

u32 fingerprint(const CarRecord& car, u32 hash = 0)
{
    for (const Vec3& v : {car.world_position, car.velocity, car.angular_velocity, car.orientation.forward, car.force})
        for (const f32 part : {v.x, v.y, v.z}) hash = hash * 31 + std::bit_cast<u32>(part);
    return hash;
}

InputStream& give_stream(s32 direction, u32 length)
{
    const Ptr<Ptr<GhostRecord>> ghost{free_memory};
    *ghost = Ptr<GhostRecord>(free_memory + 0x10);
    (*ghost)->stream = Ptr<Ptr<InputStream>>(free_memory + 4);
    *(*ghost)->stream = Ptr<InputStream>(free_memory + 0x40);
    car_ghosts[0] = ghost;
    race_mode = RaceMode::Ghost;

    InputStream& stream = *input_stream_of(0);
    stream.direction = direction;
    stream.tick_seconds = 1.0f / second;
    stream.samples = Ptr<u8>(free_memory + 0x100);
    stream.position = 0, stream.length = length;
    return stream;
}

}

TEST_F(Race, ACarRestsOnItsSpringsAndFallsByGravity)
{
    const Vec3 start = car->world_position;
    drive(3);
    EXPECT_LT(vec3_length(car->world_position - start), 0.01f);
    for (const f32 compression : car->compression) EXPECT_NEAR(compression, car->weight / 4 / car->physics->spring[0], 0.002f);

    car->world_position.y += 100;
    drive(2);
    EXPECT_NEAR(start.y + 100 - car->world_position.y, 32.2f / 2 * 2 * 2, 1);
    drive(3);
    EXPECT_NEAR(car->world_position.y, start.y, 0.01f);
    EXPECT_FALSE(car->wrecked);
}

// Or a choice of the race options would pay in the records.
TEST_F(Race, GravityChangesHowACarFallsAndNotHowItDrives)
{
    const auto race = [&](f32 factor) {
        line_up(1, 0);
        weigh_cars(factor);
        drive(5, 1);
        const f32 speed = car->speed;
        drive(1, 1, 1);
        const f32 pull = -car->angular_velocity.y * car->speed;
        car->world_position.y += 100;
        const f32 rising = car->world_velocity.y;
        drive(1);
        return std::array{speed, pull, (rising - car->world_velocity.y) / 32.2f};
    };
    const auto [usual_speed, usual_pull, usual_fall] = race(1);
    for (const f32 factor : {0.7f, 1.8f}) {
        const auto [speed, pull, fall] = race(factor);
        EXPECT_NEAR(speed, usual_speed, usual_speed * 0.03f) << factor;
        EXPECT_NEAR(pull, usual_pull, usual_pull * 0.15f) << factor;
        EXPECT_NEAR(fall, factor, 0.03f);
    }
}

TEST_F(Race, ACarShiftsUpToTheSpeedAtWhichDragEatsItsEngine)
{
    speed_up(1000, 60);
    EXPECT_EQ(s32(car->gear), highest_gear);
    const f32 speed = car->speed, radius = car->wheel[RearLeft].radius, ratio = car->drivetrain->final_drive;
    const f32 turns = speed / radius * ratio * 60 / (360 * degree);
    const f32 push = engine_torque_lookup(*car, s32(turns), 128, *car->torque_table) * ratio / radius;
    EXPECT_NEAR(push, 30 + car->physics->rolling_drag + car->physics->air_drag * speed * speed, push * 0.04f);

    car->world_position.z = -900;
    drive(6, 0, 0, 1);
    EXPECT_LT(car->speed, 0.1f);
    car->wanted_gear = reverse_gear;
    drive(2, 1);
    EXPECT_LT(car->velocity.z, -20);
}

TEST_F(Race, EachPlayerGetsTheCarThatWasChosen)
{
    player_inputs[0].transmission = 1;  // by hand
    car_tunings[2][1] = 2;
    line_up(2, 1);
    EXPECT_THAT((std::array<s32, 3>{cars[0].tuning, cars[1].tuning, cars[2].tuning}), testing::ElementsAre(0, 2, 0));

    drive(5, 1);
    EXPECT_EQ(s32(car->gear), 1);
    car->wanted_gear = 3;
    tick();
    EXPECT_EQ(s32(car->gear), 3);
}

TEST_F(Race, ACarWaitsForTheStart)
{
    reset_race_clock(2 * second);
    drive(1.9f, 1);
    EXPECT_LT(car->speed, 0.1f);
    EXPECT_GT(s32(car->shown_engine_speed), 6000);
    drive(1.1f, 1);
    EXPECT_GT(car->speed, 25);
}

TEST_F(Race, ACoastingCarNeverGainsEnergy)
{
    speed_up(120);
    car->wanted_gear = neutral_gear;
    drive(0.5f);
    for (s32 i = 0; i < 40; ++i) {
        const f32 before = energy_of(*car);
        drive(0.2f, 0, f32(i / 3 % 3 - 1));
        EXPECT_LT(energy_of(*car), before) << i;
    }
}

TEST_F(Race, MirroredSteeringGivesAMirroredPath)
{
    Vec3 ends[2];
    for (const s32 side : {0, 1}) {
        line_up(1, 0);
        speed_up(80);
        const f32 right = side ? 1 : -1;
        drive(1.5f, 1, right), drive(1, 0, -right, 1), drive(2, 1, right / 2);
        ends[side] = car->world_position;
    }
    EXPECT_GT(ends[1].x, 50);
    EXPECT_NEAR(ends[0].x, -ends[1].x, 0.1f);
    EXPECT_NEAR(ends[0].z, ends[1].z, 0.1f);
}

TEST_F(Race, EveryTypeTurnsInAtFullLockAndIsCaughtByLettingGo)
{
    for (s32 type = 0; type < car_types; ++type)
        for (const auto& [speed, brake] : {std::pair{50.0f, 0.0f}, {150.0f, 0.0f}, {150.0f, 1.0f}}) {
            SCOPED_TRACE(testing::Message() << "type " << type << " at " << speed << ", brake " << brake);
            line_up(1, 0, type);
            speed_up(speed);
            drive(0.25f, 1 - brake, 1, brake);
            EXPECT_LT(car->angular_velocity.y, -0.3f);
            for (const f32 steering : {1.0f, -1.0f, 1.0f}) {
                drive(0.7f, 1 - brake, steering, brake);
                EXPECT_LT(slide(), (brake ? 35 : 10) * degree);
                EXPECT_GT(car->orientation.up.y, 0.99f);
            }
            drive(1, 1);
            EXPECT_LT(slide(), 1 * degree);
            EXPECT_NEAR(car->angular_velocity.y, 0, 0.05f);
        }
}

TEST_F(Race, AWallCostsTimeAndOnlyAHardBlowTheCar)
{
    const struct {
        f32 speed, angle;
        bool wrecks;
    } cases[] = {{160, 10, false}, {160, 40, false}, {60, 80, false}, {60, 88, false}, {160, 80, true}};
    for (const s32 type : {0, 6, 10})
        for (const auto [speed, angle, wrecks] : cases) {
            SCOPED_TRACE(testing::Message() << "type " << type << ", " << speed << " at " << angle);
            line_up(1, 0, type);
            speed_up(speed);
            mat3_rotate_y((90 - angle) * degree, car->orientation);
            car->world_position.z = wall_z - 12;
            drive(0.5f, 1);
            EXPECT_LT(car->speed, speed);
            drive(1.5f, 1);
            EXPECT_TRUE(car->state & car_touches_track);
            EXPECT_LT(car->world_position.z, wall_z - 3);
            EXPECT_EQ(bool(car->wrecked), wrecks);
            EXPECT_TRUE(wrecks || car->speed > speed / 3) << "it is not left standing";
        }
}

TEST_F(Race, AHandicapActsOnlyWhereSeveralPlayersHaveChosenIt)
{
    const struct {
        RaceMode mode;
        s32 players, level;
        bool wrecks;
    } cases[] = {{RaceMode::Single, 2, 2, true},   {RaceMode::Single, 2, 0, false}, {RaceMode::Practice, 4, 0, false},
                 {RaceMode::Practice, 4, 2, true}, {RaceMode::Single, 1, 0, true},  {RaceMode::Obstacles, 2, 0, true}};
    for (const auto [mode, count, level, wrecks] : cases) {
        SCOPED_TRACE(testing::Message() << "mode " << s32(mode) << ", " << count << " players, level " << level);
        race_mode = mode;
        race_damage_level = level;
        line_up(count, 0);
        for (s32 other = 1; other < count; ++other) cars[other].moves = 0;
        speed_up(160);
        mat3_rotate_y(10 * degree, car->orientation);
        car->world_position.z = wall_z - 12;
        drive(0.5f, 1);
        EXPECT_EQ(bool(car->wrecked), wrecks);
    }
}

TEST_F(Race, AcrobatsTurnFasterInTheAir)
{
    const auto turned = [&](s32 variant) {
        race_mode = RaceMode::Tricks;
        trick_variant = variant;
        line_up(1, 0);
        speed_up(80);
        car->world_position.y = 60;
        car->air_steering_button = 1;
        player->input->input.stick = {1, 0};
        drive(0.5f);
        return std::abs(car->angular_velocity.z);
    };
    EXPECT_GT(turned(1), 1.4f * turned(0));
}

// As a mod's own object would do it.
TEST_F(Race, ACarThatIsTakenOverIsSetDownWhereItWasAndDrivesOn)
{
    let_time_pass();
    drive(2, 1);
    const Vec3 place = car->world_position;
    car->scripted_request = -2;
    drive(1, 1);
    EXPECT_EQ(vec3_length(car->scripted_start - place), 0);
    EXPECT_GT(car->world_position.y, place.y + 15);
    car->reset_button = 1;
    drive(0.9f, 1);
    car->reset_button = 0;
    EXPECT_GE(car->scripted_step, 0);
    EXPECT_EQ(respawns, 0) << "nobody can leave it by the reset button";
    drive(0.2f, 1);
    EXPECT_EQ(car->scripted_step, -1);
    EXPECT_LT(vec3_length(car->world_position - place), 3);
    drive(2, 1);
    EXPECT_GT(car->speed, 20);
    EXPECT_EQ(respawns, 0);
}

// Or a ghost would have to drive on where its driver was wrecked, and the other way round.
TEST_F(Race, NoExtraSparesACarInAGhostRace)
{
    players_never_wreck = 1;
    for (const auto& [mode, wrecks] : {std::pair(RaceMode::Single, false), {RaceMode::Ghost, true}}) {
        race_mode = mode;
        car->speed = 401;
        car_check_crash(*car);
        EXPECT_EQ(bool(car->wrecked), wrecks);
    }
}

TEST_F(Race, ACarThatLandsAslantFallsOntoItsWheels)
{
    for (const f32 roll : {60 * degree, -60 * degree}) {
        line_up(1, 0);
        speed_up(60);
        mat3_rotate_z(roll, car->orientation);
        car->world_position.y = 5;
        car->velocity = into_axes({0, -60, 60}, car->orientation);
        drive(0.3f, 1);
        EXPECT_GT(car->orientation.up.y, 0.85f);
    }
}

// Lower, its wheels would count as standing: no wreck, and a camera that rolls with the car.
TEST_F(Race, ACarOnItsRoofIsAWreckWithItsWheelsInTheAir)
{
    for (const f32 aslant : {0.0f, 20 * degree}) {
        line_up(1, 0);
        let_time_pass();
        mat3_rotate_z(180 * degree + aslant, car->orientation);
        car->world_position.y += 10;
        drive(3);
        EXPECT_TRUE(car->wrecked);
        EXPECT_LT(car->orientation.up.y, -0.9f);
        for (const f32 height : car->clearance) EXPECT_THAT(height, testing::AllOf(testing::Gt(4), testing::Lt(5)));
    }
}

TEST_F(Race, ALandingIsFeltInTheController)
{
    const Ptr<Ptr<Profile>> profile{free_memory};
    *profile = Ptr<Profile>(free_memory + 0x10);
    player_inputs[0].save_profile = profile;
    s32 strongest[3]{};  // by the setting: off, gentle, full
    for (const s32 setting : {0, 1, 2}) {
        profile->as<u8>()[0x2B] = setting;
        line_up(1, 0);
        drive(1, 1, 1);
        EXPECT_EQ(s32(pak_ports[0].wanted_level), 0);
        car->world_position.y += 20;
        for (s32 i = 0; i < 2 * second; ++i)
            tick(), strongest[setting] = std::max<s32>(strongest[setting], pak_ports[0].wanted_level);
    }
    EXPECT_GE(strongest[2], 10);
    EXPECT_THAT(strongest, testing::ElementsAre(0, strongest[2] - 4, strongest[2]));
}

TEST_F(Race, AStreamCarriesACarAlong)
{
    TrackPolygon& ground = track_polygons[0];
    ground.push |= push_strongly | 10 << push_strength_shift;
    drive(1);
    const Vec3 flow = Vec3{f32(ground.frame[0][0]), 0, f32(ground.frame[0][2])} * (1 / q14_one);
    EXPECT_GT(dot(car->world_velocity, flow), 30);
}

TEST_F(Race, CarsPushEachOtherAndGhostsDoNot)
{
    for (const RaceMode mode : {RaceMode::Single, RaceMode::Ghost}) {
        race_mode = mode;
        line_up(2, 0);
        cars[1].world_position = car->world_position + Vec3{1, 0, 60};
        drive(2.5f, 1);
        const bool solid = mode == RaceMode::Single;
        EXPECT_EQ(cars[1].speed > 20, solid);
        EXPECT_EQ(cars[1].world_position.z > car->world_position.z + 5, solid);
    }
}

TEST_F(Race, AWreckWaitsAndComesBackOnTheRoute)
{
    let_time_pass();
    drive(3, 1, 0.3f);
    track_polygons[0].flags = s32(Surface::Wrecking);
    drive(0.1f, 1);
    track_polygons[0].flags = s32(Surface::Road);
    EXPECT_EQ(ResetEvent(player->reset_event), ResetEvent::Began);
    drive(3.2f, 1);
    EXPECT_TRUE(car->state & car_is_wreck);
    EXPECT_FALSE(car_is_in_play(0));

    car->state |= wheel_marks[RearLeft];  // as a frame saw it
    for (s32 i = 0; i < second && !car_is_in_play(0); ++i) tick();
    EXPECT_EQ(car->state, car_blinks) << "its smoke and its skid marks would come along";
    EXPECT_EQ(ResetEvent(player->reset_event), ResetEvent::Ended);
    drive(0.8f, 1);
    EXPECT_TRUE(car_is_in_play(0));
    EXPECT_TRUE(car->state & car_blinks);
    EXPECT_EQ(car->wing_sound, -1);  // any other handle would be stopped in its place
    EXPECT_NEAR(car->world_position.x, -300, 0.1f);
    EXPECT_GT(car->world_velocity.z, 15);
    drive(2);
    EXPECT_FALSE(car->state & car_blinks);
}

TEST_F(Race, WhoHasChosenACharredCarGetsItBackWithoutTheFire)
{
    car_start_options[0] = 2;
    let_time_pass();
    car->wrecked = 1;
    drive(1);
    EXPECT_EQ(car->state & (car_is_wreck | car_burns), car_is_wreck | car_burns);
    drive(4);
    EXPECT_EQ(car->state & (car_is_wreck | car_burns), car_is_wreck);
}

TEST_F(Race, MishapsBringACarBackOrEndItsRace)
{
    const struct {
        const char* what;
        void (*happen)(CarRecord& car);
        bool is_fatal;
    } cases[] = {
        {"reset", [](CarRecord& car) { car.reset_button = 1; }, false},
        {"water", [](CarRecord&) { track_polygons[0].flags = s32(Surface::Water); }, true},
        {"out of bounds", [](CarRecord&) { track_polygons[0].flags = s32(Surface::OutOfBounds); }, true},
        {"off the edge", [](CarRecord& car) { car.world_position.x = 2000; }, false},
        {"on its roof", [](CarRecord& car) { mat3_rotate_z(180 * degree, car.orientation), car.world_position.y = 3; }, true},
        {"no number", [](CarRecord& car) { car.velocity.x = car.engine_speed = NAN; }, false},
        {"endless tick", [](CarRecord& car) { car.last_tick = -1'000'000'000; }, true},
    };
    for (const auto& [what, happen, is_fatal] : cases)
        for (const bool final : {false, true}) {
            SCOPED_TRACE(testing::Message() << what << (final ? ", final" : ""));
            wrecks_are_final = final;
            line_up(1, 0);
            let_time_pass();
            respawns = 0;
            happen(*car);
            tick();
            car->reset_button = track_polygons[0].flags = 0;
            drive(7);
            EXPECT_EQ(respawns, 1);
            const bool ends = final && is_fatal;
            EXPECT_EQ(RaceState(player->race_state), ends ? RaceState::OutOfRace : RaceState::Races);
            EXPECT_EQ(bool(player->finished), ends);
            EXPECT_TRUE(ends || std::abs(car->world_position.y - 1.2f) < 0.01f);
        }
}

TEST_F(Race, NothingOfBeforeFollowsACarThatComesBack)
{
    const auto drive_again = [&](bool is_spoilt) {
        line_up(1, 0);
        drive(3, 1, 0.3f);
        if (is_spoilt) {
            const f32 time_scale = car->time_scale;
            const Ptr<f32> first = address_of(car->force.x), end = address_of(car->crash_force);
            for (Ptr<f32> word = first; word < end; word = word + 1) *word = NAN;
            car->time_scale = time_scale;
        }
        car_track_step(Placement::Respawn, 0);
        drive(2, 1, 0.3f);
        return fingerprint(*car);
    };
    EXPECT_EQ(drive_again(true), drive_again(false));
}

TEST_F(Race, NobodyFleesABattleByTheResetButton)
{
    let_time_pass();
    race_mode = RaceMode::Battle;
    car->reset_button = 1;
    drive(0.1f);
    EXPECT_EQ(respawns, 0);
}

TEST_F(Race, ATickWithoutLengthMovesNothing)
{
    speed_up(50);
    const u32 before = fingerprint(*car);
    car->time_pace = 0;
    drive(0.1f, 1);
    EXPECT_EQ(fingerprint(*car), before);
}

TEST_F(Race, ATubeCarriesWheelsAndBody)
{
    // Its floor lies two units above the polygon.
    track_geometry->path_nodes = 1;
    track_path_nodes = Ptr<TrackPathNode>(free_memory);
    TrackPathNode& node = track_path_nodes[0];
    node.position = {-300, 2, -400};
    node.frame = initial_rotation;
    node.width = 80, node.length = 30, node.end_slope = 400;
    track_polygons[0].flags = TrackPolygon::tube;

    car->world_position.y += 3;
    drive(2);
    EXPECT_NEAR(car->world_position.y, 3.2f, 0.02f);

    mat3_rotate_z(180 * degree, car->orientation);
    car->world_position.y = 5;
    drive(2);
    EXPECT_NEAR(car->world_corner[0].y, 2, 0.2f);
}

TEST_F(Race, ACameraIsBroughtBeforeAWall)
{
    Vec3 behind{0, 5, wall_z + 10}, before{0, 5, wall_z - 5};
    for (Vec3* camera : {&behind, &before}) nudge_point_toward(*camera, {0, 5, wall_z - 20});
    EXPECT_NEAR(behind.z, wall_z - 0.25f, 0.01f);
    EXPECT_EQ(before.z, wall_z - 5);
}

TEST_F(Race, SixComputerCarsLapEveryTrackBothWaysWithoutHelp)
{
    s32 first_type = 0;
    for (const cartridge::Track& track : cartridge::tracks())
        for (const bool backwards : {false, true}) {
            if (track.layout == Layout::Square) continue;
            SCOPED_TRACE(testing::Message() << track.name << (backwards ? " backwards" : ""));
            build_track(track, backwards);
            driver_level = first_type % 4;
            line_up(0, most_cars, first_type += 5);
            weigh_cars(Ptr<f32>(0x801202F8)[driver_level]);
            race_laps = 1;
            for (s32 i = 0; i < 45 * second && drone_count > 0; ++i) tick();
            for (const PlayerRecord& driven : players) EXPECT_NEAR(driven.finish_time, 34, 8);
            EXPECT_EQ(respawns, 0);
        }
}

TEST_F(Race, CarsStartApartOnTheGroundOfEveryTrack)
{
    for (const cartridge::Track& track : cartridge::tracks())
        for (const bool demonstration : {false, true}) {
            SCOPED_TRACE(testing::Message() << track.name << (demonstration ? " demonstration" : ""));
            build_track(track);
            race_mode = track.layout == Layout::Square && !demonstration ? RaceMode::Tricks : RaceMode::Single;
            demo_start_point = 30;
            line_up(demonstration ? 0 : 4, most_cars, 0, demonstration ? state_demo_race : state_race_runs);
            tick();
            for (s32 i = 0; i < car_count; ++i) {
                for (const f32 compression : cars[i].compression) EXPECT_NEAR(compression, 0.3f, 0.25f) << i;
                for (s32 j = 0; j < i; ++j) EXPECT_GT(vec3_length(cars[i].world_position - cars[j].world_position), 10);
            }
            if (race_mode != RaceMode::Tricks) continue;
            EXPECT_LT(dot(cars[0].orientation.forward, cars[1].orientation.forward), -0.99f);  // two players face each other
        }
}

TEST_F(Race, ACarComesBackFromWhereItWasAndNotFromWhereAPictureShowedIt)
{
    line_up(0, 1);
    drive(4);
    car->shown_position.z += 1;
    place_car_on_route(Placement::Respawn, *car, 1);
    EXPECT_EQ(vec3_length(car->start_position - car->world_position), 0);
}

TEST_F(Race, ACarComesBackAtAGateWhetherAPictureHasSeenItThereOrNot)
{
    for (s32 gate = 0; gate < track_sections->section_count; ++gate) {
        const auto come_back = [&](bool is_seen) {
            line_up(1, 0);
            car->section = (gate + track_sections->section_count - 1) % track_sections->section_count;
            car->next_section = gate;
            car->world_position = track_sections->sections[gate].position + track_sections->sections[gate].direction;
            if (is_seen) car_pass_section_gate(*car, 9);
            place_car_on_route(Placement::Respawn, *car, 1);
            car_track_step(Placement::Respawn, 0);
            return fingerprint(*car);
        };
        EXPECT_EQ(come_back(false), come_back(true)) << gate;
    }
}

TEST_F(Race, WhoLeavesTheGroundComesBackWhereHeWasThoughNobodyCountsTheRoutesPoints)
{
    const Instead no_tricks(reset_trick_state, do_nothing);
    race_mode = RaceMode::Tricks;
    let_time_pass();
    car->world_position = {1100, 0, 0};
    drive(7);
    EXPECT_EQ(respawns, 1);
    EXPECT_NEAR(car->world_position.x, 300, 1);
    EXPECT_NEAR(car->world_position.z, 0, 31);
}

// Only a real cartridge's lanes have behaviours.
TEST_F(Race, APointsBehaviourShapesTheDriversStep)
{
    Vec3 &step = *Ptr<Vec3>(0x80153F88), &plain = *Ptr<Vec3>(0x80154138);
    *Ptr<f32>(0x80124430) = 0.25f;
    line_up(0, 1);
    drive(4);
    car->shown_position.x += 5;
    computer_driver_step(*car);
    const f32 own = plain.x;
    ASSERT_LT(own, -0.01f);

    const struct {
        s32 behaviour;
        f32 step, plain;
    } cases[] = {{0, own / 2 + 1, own}, {1, own / 4 + 1, own}, {2, own, own},
                 {3, own - 3, 3},       {4, own - 3, own},     {5, own / 2, own}};
    for (const auto& expected : cases) {
        track_lanes[player->following.list].points[player->following.point].behaviour = expected.behaviour;
        step.x = 2, plain.x = 3;
        computer_driver_step(*car);
        EXPECT_FLOAT_EQ(step.x, expected.step) << expected.behaviour;
        EXPECT_FLOAT_EQ(plain.x, expected.plain) << expected.behaviour;
    }
}

TEST_F(Race, LanesWithoutLengthHangNoDriver)
{
    for (const TrackPointList& lane : track_lanes)
        for (s32 i = 0; i < lane.point_count; ++i) lane.points[i].x = lane.points[i].z = lane.points[i].speed = 0;
    const Instead no_warning(draw_text, do_nothing);
    line_up(0, 1);
    drive(2);
    EXPECT_TRUE(std::isfinite(car->speed));
}

// A change of this number sends the ghosts that players have saved off the road.
TEST_F(Race, GivesTheSameBitsHoweverItIsCompiled)
{
    line_up(0, most_cars);
    for (s32 i = 0; i < 60 * second; ++i) tick();
    u32 hash = 0;
    for (const CarRecord& driven : cars) hash = fingerprint(driven, hash);
    EXPECT_EQ(hash, 2104067170u);
}

TEST_F(Race, ARecordingDrivesTheSameRaceAgain)
{
    constexpr s32 length = 15 * second;
    give_stream(-1, length);
    line_up(1, 0);
    std::vector<u32> recorded;
    for (s32 i = 0; i < length; ++i) {
        car->reset_button = i == 10 * second;
        car->air_steering_button = i % 7 == 0;
        if (i % 50 == 0) car->wanted_gear = i / 50 == 15 ? reverse_gear : 1;
        drive(1.0f / second, f32(15 - i / 9 % 4) / 15, f32(i * 7 % 255 - 127) / 127, i / 20 % 9 == 0 ? 7.0f / 15 : 0);
        recorded.push_back(fingerprint(*car, u32(car->air_steering_button)));
    }

    const InputStream& stream = give_stream(1, length);
    line_up(1, 0);
    for (const u32 expected : recorded) {
        drive(1.0f / second);
        ASSERT_EQ(fingerprint(*car, u32(car->air_steering_button)), expected) << stream.position;
    }
    EXPECT_EQ(respawns, 2);
    drive(0.1f, 1);
    EXPECT_EQ(car->throttle, 0);
    EXPECT_EQ(stream.position, u32(length));
}

TEST_F(Race, ARecordingOfOtherTicksKeepsItsPace)
{
    for (const auto& [recorded, played] : {std::pair{50, 60}, {60, 50}}) {
        InputStream& stream = give_stream(1, 1000);
        stream.tick_seconds = 1.0f / f32(recorded);
        line_up(1, 0);
        seconds_per_tick = 1.0f / f32(played);
        for (s32 i = 0; i < 3 * played; ++i) tick();
        EXPECT_EQ(stream.position, u32(3 * recorded));
        EXPECT_NEAR(car->time, 3, 0.001f);
    }
}

TEST_F(Race, ADamagedRecordingStaysInsideItsRecords)
{
    InputStream& stream = give_stream(1, 10);
    for (u32 i = 0; i < 30; ++i) stream.samples[i] = 0xFF;
    tick();
    EXPECT_EQ(s32(car->wanted_gear), highest_gear);
    stream.position = 0x7000'0000;
    tick();
    EXPECT_EQ(stream.position, 0x7000'0000u);

    give_stream(-1, 10);
    stream.samples[30] = 0x55;
    drive(1, 1);
    EXPECT_EQ(s32(stream.samples[30]), 0x55);
}

TEST_F(Race, DronesTakeTurnsAndLeaveTheirListInOrder)
{
    line_up(1, 3);
    Ptr<s16>(0x80120E74)[3 * 3] = 1;  // one of three in each tick
    drive(0.1f);
    EXPECT_FLOAT_EQ(cars[2].tick_seconds, 3.0f / second);

    players[2].race_state = RaceState::Retires;
    tick(), tick();
    EXPECT_EQ(s32(drone_count), 2);
    EXPECT_EQ(s32(drone_list[next_drone]), 3);
}

TEST_F(Race, LapsAreTimedAndThoseWhoArrivedComeFirst)
{
    line_up(1, 2);
    const auto lap = [](s32 index, f32 time) {
        for (s32 gate = 0; gate < 4; ++gate) car_pass_section_gate(cars[index], time);
    };
    lap(0, 31.5f), lap(0, 61.25f);
    EXPECT_EQ(s32(laps_left), 1);
    EXPECT_FALSE(player->finished);
    lap(0, 92), lap(0, 99);
    EXPECT_EQ(s32(result_laps[0]), 3);
    EXPECT_THAT(std::span(lap_times[0], 3), testing::ElementsAre(31.5f, 29.75f, 30.75f));
    EXPECT_EQ(best_lap_times[0], 29.75f);
    EXPECT_EQ(player->finish_time, 92);

    lap(2, 30), lap(2, 60), lap(2, 90);
    players[1].race_distance = 1e6f;
    compute_race_positions();
    EXPECT_THAT((std::array<s32, 3>{players[0].race_position, players[1].race_position, players[2].race_position}),
                testing::ElementsAre(1, 2, 0));
}

TEST_F(Race, TheGridGoesByTheKindOfRace)
{
    const auto grid = [] {
        std::string text;
        for (s32 i = 0; i < most_cars; ++i)
            text += !cars[i].in_race ? "-" : (players[i].input ? "P" : "c") + std::to_string(players[i].race_position);
        return text;
    };
    for (s32 i = 0; i < most_cars; ++i) series_entries[i].standing = 5 - i;
    series_race_number = series_player = 1;
    const struct {
        RaceMode mode;
        s32 people, computers;
        const char* expected;
    } cases[] = {
        {RaceMode::Single, 1, 2, "P2c0c1---"},
        {RaceMode::Single, 4, 5, "P2P3P4P5c0c1"},
        {RaceMode::Obstacles, 1, 5, "P0-----"},
        {RaceMode::Series, 1, 5, "P4c5c3c2c1c0"},
    };
    for (const auto& [mode, people, computers, expected] : cases) {
        race_mode = mode;
        line_up(people, computers);
        EXPECT_EQ(grid(), expected);
    }

    series_race_number = 0;
    line_up(1, 5);
    std::set<s32> drawn_places;
    for (const PlayerRecord& driven : players) drawn_places.insert(driven.race_position);
    EXPECT_THAT(drawn_places, testing::ElementsAre(0, 1, 2, 3, 4, 5));
}

TEST_F(Race, ComputerCarsWaitOrHurryByTheGap)
{
    // The player is the first car, the one that is looked at the second. Without catching up a waiting car drives at 93 %.
    const struct {
        const char* what;
        std::vector<f32> distances;
        s32 catch_up;
        f32 speed, time;
    } cases[] = {
        {"rival close ahead", {0, 50}, 5, 1, 1},
        {"rival halfway to waiting", {0, 130}, 5, 0.965f, 1},
        {"rival far behind", {0, -400}, 0, 0.94f, 1.1f},
        {"leader far ahead", {0, 900, 100}, 5, 0.93f, 1},
        {"leader hard pressed", {0, 100, 100 - 0.001f}, 0, 0.985f, 1.1f},
        {"last far behind", {0, -900, -100}, 0, 0.94f, 1.1f},
        {"alone behind the player", {0, -900, -100, -2000}, 0, 0.96f, 1.1f},
        {"alone before the player", {0, 900, 100, 2000}, 5, 0.93f, 1},
    };
    for (const auto& [what, distances, catch_up, speed, time] : cases) {
        line_up(1, s32(distances.size()) - 1);
        for (s32 i = 0; i < car_count; ++i) players[i].race_distance = players[i].position.z = distances[u32(i)];
        compute_race_positions();
        catch_up_level = catch_up;
        race_clock = 10;
        clock_frame_seconds = 1.0f / 30;
        for (s32 frame = 0; frame < 200; ++frame) update_computer_car_pace();
        EXPECT_NEAR(cars[1].speed_pace, speed, 0.001f) << what;
        EXPECT_NEAR(cars[1].time_pace, time, 0.001f) << what;
    }

    line_up(0, 1);
    race_clock = 10;
    update_computer_car_pace();
    EXPECT_NEAR(car->speed_pace * car->time_pace, 1, 0.01f);
}

TEST_F(Race, TorqueIsReadBetweenTheEntriesOfItsTable)
{
    TorqueTable& table = *Ptr<TorqueTable>(free_memory);
    for (s32 row = 0; row < table.rows; ++row)
        for (s32 column = 0; column < table.columns; ++column) table.torque[row][column] = 1400 * row + 100 * column;
    car->engine = car->tuning = 0, car->drivetrain->torque_scale = 1;
    const struct {
        s32 speed, throttle, torque;
    } cases[] = {{1150, 14, 1500}, {1725, 7, 850}, {-2000, 0, 0}, {20000, 0, 1100}, {0, 128, 12500}};
    for (const auto [speed, throttle, torque] : cases) EXPECT_EQ(engine_torque_lookup(*car, speed, throttle, table), torque);
}
