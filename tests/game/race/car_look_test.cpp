#include "game/core/settings.h"
#include "game/race/car_look/paint.h"
#include "game/race/car_look/shadows.h"
#include "game/race/car_look/stand_in/bursts.h"
#include "game/race/course/sight_lines.h"
#include "game/race/snapshot.h"
#include "game/race/upwards.h"
#include "game/scene/particles.h"
#include "game/scene/viewports.h"
#include "tests/game/race/parked_cars.h"

#include <cmath>
#include <numbers>
#include <set>

namespace {

class CarLook : public ParkedCars {
protected:
    static std::string name_of(s16 handle) { return get(Text(address_of(model_header(u16(handle))->name).address)); }
    static u32 views_of(Node node) { return node->flags & node_disabled ? 0 : ~node->flags >> 8 & all_views; }
    static Node node_of(s32 car, s32 object) { return players[car].objects[object].node; }
    static Vec3 corner_of(const SpriteQuad& quad, s32 i) { return quad.vertices[i].position * (1.0f / 16); }

    static s32 quads_in_use()
    {
        return s32(std::ranges::count_if(sprite_quads, [](const SpriteQuad& quad) { return quad.vertex_count != 0; }));
    }
    static s32 nodes_in_use()
    {
        return s32(std::count_if(nodes.begin(), nodes.begin() + node_count,
                                 [](auto& node) { return node.model_handle != free_node; }));
    }
};

}

TEST_F(CarLook, ComputerCarsDifferAndEveryNameIsFound)
{
    park({4}, 5);
    std::set<std::string> bodies;
    for (s32 car = 0; car < most_cars; ++car) bodies.insert(name_of(Node(car_models[car].body)->model_handle));
    EXPECT_EQ(bodies.size(), 6u);
    EXPECT_EQ(name_of(car_model_handle(0, CarPiece::Skin)), "rally skin");
    EXPECT_EQ(name_of(car_model_handle(12, CarPiece::Bonnet)), "rally hood");

    const std::pair<u32, const char*> places[] = {{0x801428F8, "wheel"},   {0x801428FA, "wreck"},  {0x80142906, "flash"},
                                                  {0x80142908, "burst 0"}, {0x80142944, "sparks"}, {0x80142980, "wing 0"},
                                                  {0x80142AC2, "nothing"}};
    for (const auto& [address, name] : places) EXPECT_EQ(name_of(*Ptr<s16>(address)), name);
    EXPECT_EQ(name_of(s16(find_model(nullptr))), "nothing");
    for (const u16 image : effect_images) EXPECT_NE(image, 0);
    for (const auto image : rim_images) EXPECT_TRUE(image);
}

TEST_F(CarLook, AShortHeapMakesCarsShareModelAndPalette)
{
    for (u32 type = 0; type < car_types; ++type)
        if (type != 7) file_sizes[file::car_model + type] = 1 << 30;
    heap_alloc(nullptr, heap_free_total(nullptr) - file_sizes[file::car_model + 7] - 800);
    park({2}, 2);
    for (s32 car = 0; car < 3; ++car) {
        EXPECT_EQ(car_slots[car].type, 7);
        EXPECT_EQ(car_model_handle(car, CarPiece::Body), car_model_handle(0, CarPiece::Body));
        EXPECT_EQ(car_palettes[car].colours, car_palettes[0].colours);
    }
}

TEST_F(CarLook, PaintsFadeToBlackAndTailLightsFollowBrakeAndNight)
{
    EXPECT_EQ(blend_rgba5551(128, 0xF801, 0x0001), 0x7801);
    EXPECT_EQ(blend_rgba5551(8, 0xFFFF, 0x0001), 0xEF7B);

    park({0});
    const Ptr<u16> palette = Node(car_models[0].body)->palette->colours.as<u16>();
    paints[1] = 0xF801, paints[2] = 0xFFFF;
    load_car_palette(0, 0, 1, 2, 2);
    const std::pair<s32, u16> places[] = {{32, 0xF801}, {33, 0xF801}, {49, 0x7801}, {66, 0xEF7B}, {96, 0xFFFF}, {127, 0x0001}};
    for (const auto& [place, colour] : places) EXPECT_EQ(palette[place], colour) << place;
    EXPECT_EQ(palette[16], 0x7BDF);
    load_car_palette(0, 0, 0, 2, 2);
    EXPECT_EQ(palette[16], 0x94A5);

    const std::tuple<s32, u32, u32> lights[] = {{0, 0, 0x8011B57C},
                                                {0, car_brakes, 0x8011B58C},
                                                {0, car_brakes | car_is_wreck, 0x8011B57C},
                                                {3, 0, 0x8011B58C},
                                                {5, car_brakes, 0x8011B59C}};
    for (const auto& [track, state, colours] : lights) {
        selected_track = track;
        players[0].state = state;
        run_frames();
        EXPECT_EQ(palette[167], Ptr<u16>(colours)[7]) << track << ' ' << state;
    }
}

TEST_F(CarLook, EachViewSeesWhatItsCameraShould)
{
    park({0, 1});
    const CarModelRecord& model = car_models[1];
    const auto seen = [&](CameraMode mode, u8 kind) {
        players[1].camera_mode = mode;
        set_car_body_kind(1, kind, 1);
        run_frames();
        const u32 shadow = quad_of(players[1].objects[ShadowObject]).flags & all_views;
        return std::array{views_of(model.body), views_of(model.skin), views_of(model.bonnet), views_of(model.wheels[3]),
                          shadow};
    };
    EXPECT_EQ(seen(CameraMode::Bumper, 1), (std::array{13u, 13u, 0u, 13u, 13u}));
    EXPECT_EQ(seen(CameraMode::Cockpit, 1), (std::array{13u, 13u, 2u, 13u, 13u}));
    EXPECT_EQ(seen(CameraMode::Chase, wreck_kind), (std::array{15u, 0u, 0u, 0u, 15u}));
    EXPECT_EQ(name_of(Node(model.body)->model_handle), "wreck");
    EXPECT_EQ(cars[1].state, car_is_wreck);
    EXPECT_EQ(seen(CameraMode::Chase, 1), (std::array{15u, 15u, 0u, 15u, 15u}));
    EXPECT_EQ(cars[1].state | players[1].state, 0u);

    players[1].state = car_blinks;
    for (s32 frame = 0; frame < 4; ++frame) {
        run_frames();
        EXPECT_EQ(views_of(model.body), frame % 2 ? 15u : 0u);
        EXPECT_EQ(views_of(model.wheels[3]), views_of(model.body));
    }

    const s32 quads = quads_in_use();
    retire_car_objects(1);
    run_frames();
    EXPECT_EQ(views_of(model.body) | views_of(model.wheels[0]) | views_of(model.skin), 0u);
    EXPECT_EQ(quads_in_use(), quads - 1);
}

TEST_F(CarLook, WheelsRollSteerAndBlur)
{
    park({0});
    CarRecord& car = cars[0];
    car.steer_angle = 0.3f;
    car.compression[RearLeft] = 2;
    car.wheel[RearLeft].spin = 30;
    run_frames();
    const NodeTransform &front = *node_of(0, WheelObjects)->transform,
                        &rear = *node_of(0, WheelObjects + s32(RearLeft))->transform;
    EXPECT_NEAR(front.rotation.forward.x, std::sin(0.3f), 1e-5);
    EXPECT_NEAR(front.position.y, -0.1, 1e-5);
    EXPECT_NEAR(rear.rotation.up.z, std::sin(0.5f), 1e-5);
    EXPECT_EQ(rear.rotation.forward.x, 0);
    EXPECT_NEAR(rear.position.y, 0.1, 1e-5);
    EXPECT_EQ(node_of(0, WheelObjects)->images[1], rim_images[blurred_rims]);

    car.wheel[FrontLeft].spin = 65;
    run_frames();
    EXPECT_EQ(node_of(0, WheelObjects)->images[1], rim_images[0]);
    EXPECT_NEAR(front.rotation.up.y, std::cos(*Ptr<f32>(0x80123948)), 1e-5);
}

TEST_F(CarLook, SparksGrowFlickerAndDieDown)
{
    park({0});
    const GameObject& sparks = players[0].objects[SparkObjects];
    const auto images = [&](s32 frames) {
        std::string steps;
        for (; frames--; steps += views_of(sparks.node) ? char('0' + sparks.detail) : '-') run_frames();
        return steps;
    };
    players[0].state = car_scrapes[FrontRight];
    players[0].own_velocity = {0, 0, 50};
    cars[0].speed = 20.9f;
    EXPECT_EQ(images(1), "-");
    cars[0].speed = 50;
    EXPECT_EQ(images(3), "012");
    EXPECT_EQ(sparks.node->transform->rotation.forward.z, 0.5f);
    EXPECT_GT(sparks.node->transform->position.x, 2.6f);
    const std::string flickers = images(40);
    EXPECT_EQ(std::set(flickers.begin(), flickers.end()), (std::set{'2', '3', '4', '5'}));

    players[0].objects[SparkObjects].detail = 5;
    players[0].state = 0;
    EXPECT_EQ(images(6), "3210--");
}

TEST_F(CarLook, WingsComeOutTurnRoundAndGoIn)
{
    park({0}, 1);
    EXPECT_FALSE(players[1].objects[WingObjects].update);
    const Node left = node_of(0, WingObjects), tip = node_of(0, CarriedObjects);
    const auto reach_after = [&](bool wanted, s32 frames) {
        cars[0].steered_in_air = wanted;
        run_frames(frames);
        EXPECT_EQ(views_of(tip) & views_of(left), views_of(left));
        return views_of(left) ? -left->transform->position.x : -1;
    };
    EXPECT_EQ(reach_after(false, 1), -1);
    const f32 out = reach_after(true, 30);
    EXPECT_GT(out, 2);
    const f32 half_in = reach_after(false, 8);
    EXPECT_TRUE(half_in > 0 && half_in < out);
    EXPECT_EQ(reach_after(true, 30), out);

    // A tap that is too short for a step must not send them beyond their end.
    players[0].objects[WingObjects].time = race_clock + 0.05f;
    reach_after(false, 1);
    EXPECT_LE(reach_after(true, 60), out * 1.21f);

    race_finished = 1;
    EXPECT_EQ(reach_after(true, 30), -1);
}

TEST_F(CarLook, ShadowsStayOnTheGroundAndFadeWithHeight)
{
    park({0});
    const SpriteQuad& shadow = quad_of(players[0].objects[ShadowObject]);
    for (const auto& [height, colour] : {std::pair(2.0f, 0x080810C0u), {20, 0x0808105F}, {32, 0x08081000}}) {
        put_car(0, 100, 200, height + 0.3f);
        run_frames();
        EXPECT_EQ(shadow.vertices[0].colour, colour);
        EXPECT_NEAR(corner_of(shadow, 2).y, height > 10 ? 2 : 1.1, 1e-3);
    }
    EXPECT_LT(corner_of(shadow, 0).x, 100 - 3);
    EXPECT_LT(corner_of(shadow, 2).z, 200 - 7);

    cars[0].shown_height[RearLeft] = 60;  // over a cliff
    run_frames();
    EXPECT_TRUE(shadow.flags & quad_hidden);
}

TEST_F(CarLook, MarkersStandOverTheOthersOrAtTheEdge)
{
    park({0, 1});
    const SpriteQuad& marker = quad_of(players[1].objects[MarkerObjects]);
    EXPECT_FALSE(players[1].objects[MarkerObjects + 1].update);
    view_reset(1);
    views_update();
    put_car(1, 0, 50, -1.2f);
    run_frames();
    EXPECT_TRUE(marker.flags & quad_hidden);

    car_markers_shown = sight_is_blocked[1][0] = 1;
    run_frames();
    EXPECT_EQ(marker.flags, 0x1601);
    EXPECT_EQ(marker.vertices[0].colour, 0xF0282070);
    EXPECT_NEAR(corner_of(marker, 0).y, 5, 0.01);
    EXPECT_NEAR(std::abs(corner_of(marker, 0).x), 2, 0.01);

    race_mode = RaceMode::Battle;
    viewports[0].angle_across = std::numbers::pi_v<f32> / 2;
    viewports[0].angle_upwards = 1.2f;
    const auto place_for = [&](f32 x, f32 z) {
        put_car(1, x, z);
        run_frames();
        return marker.flags & quad_at_camera ? (corner_of(marker, 0) + corner_of(marker, 2)) * 0.5f : Vec3{};
    };
    EXPECT_EQ(place_for(10, 50).z, 0);
    EXPECT_NEAR(place_for(50, 0).x, 19, 0.01);
    EXPECT_NEAR(place_for(-50, 0).x, -19, 0.01);
    EXPECT_LT(place_for(0, -50).y, -10);
    EXPECT_NEAR(place_for(0, -50).z, 20, 0.01);
}

TEST_F(CarLook, ASkidMarkGrowsAlongItsLineAnywhereOnTheMapAndFades)
{
    park({0});
    const s32 before = quads_in_use();
    players[0].state = wheel_marks[1];  // one side slides
    cars[0].ground_look[RearRight] = ground_none;
    for (f32 z = 0; z < 40; z += 2) put_car(0, 900, 700 + z), run_frames();
    ASSERT_EQ(quads_in_use(), before + 1);
    const SpriteQuad& mark = sprite_quads[before];
    EXPECT_NEAR(corner_of(mark, 2).z - corner_of(mark, 1).z, 38, 0.01);
    EXPECT_NEAR(corner_of(mark, 0).x - corner_of(mark, 1).x, 1.5, 0.01);

    put_car(0, 903, 740), run_frames();
    EXPECT_EQ(quads_in_use(), before + 2);
    cars[0].ground_look[RearLeft] = ground_none;
    run_frames(60);
    EXPECT_NEAR(mark.vertices[0].colour & 0xFF, 128, 2);
    run_frames(125);
    EXPECT_EQ(quads_in_use(), before);
}

TEST_F(CarLook, TooManySkidMarksLeaveNothingBehind)
{
    park({0}, 5);
    const s32 before = quads_in_use();
    views[0].camera.position = {1000, 0, 1000};  // so that the growing ones, which have no centre yet, are the farthest
    for (s32 frame = 0; frame < 90; ++frame) {
        for (s32 car = 0; car < most_cars; ++car) {
            players[car].state = 0xF << 21;
            put_car(car, 1000 + 10 * f32(car), 1000 + (frame % 3 == 1 ? 5.0f : 0.0f));
        }
        run_frames();
        ASSERT_LE(quads_in_use(), before + 100);
    }
    EXPECT_EQ(quads_in_use(), before + 100);
    for (PlayerRecord& player : players) player.state = 0;
    run_frames(200);
    EXPECT_EQ(quads_in_use(), before);
}

TEST_F(CarLook, TrailsAreTheSameAtEachFrameRateAndThinOut)
{
    const struct {
        const char* cause;
        void (*begin)();
        s32 image;
        u32 effects;
    } cases[] = {{"a sliding wheel", [] { players[0].state = 1 << 18, cars[0].skid[0] = 1; }, smoke_puff, 0},
                 {"loose ground", [] { cars[0].ground_look[RearLeft] = ground_dusty; }, dust_puff, 0},
                 {"a wreck", [] { players[0].state = car_burns; }, smoke_puff, wreck_smokes},
                 {"wings", [] { cars[0].steered_in_air = 1; }, smoke_puff, left_wing_trails | right_wing_trails}};
    const auto puffs = [] {
        s32 count = 0;
        for (auto puff = particles->active.as<Particle>(); puff; puff = puff->next) ++count;
        return count;
    };
    for (const auto& [cause, begin, image, effects] : cases) {
        SCOPED_TRACE(cause);
        std::vector<s32> counts;
        for (const s32 rate : {30, 60, 144}) {
            park({0});
            particle_images[dust_puff] = 1;  // as if a track were there
            const s32 quads = quads_in_use();
            players[0].velocity = {0, 0, 60};
            clock_frame_seconds = 1 / f32(rate);
            run_frames(rate);
            EXPECT_EQ(puffs(), 0);
            begin();
            run_frames(rate / 2);
            counts.push_back(puffs());
            ASSERT_GT(counts.back(), 4);
            EXPECT_EQ(particles->active.as<Particle>()->image, particle_images[image]);
            EXPECT_EQ(car_effect_flags[0], effects);

            players[0].state = cars[0].steered_in_air = 0;
            std::ranges::fill(cars[0].ground_look, ground_plain);
            run_frames(3 * rate);
            EXPECT_EQ(puffs(), 0);
            EXPECT_EQ(quads_in_use(), quads);
        }
        EXPECT_NEAR(counts[0], counts[1], 2);
        EXPECT_NEAR(counts[2], counts[1], 2);
    }
}

TEST_F(CarLook, SmokeOfFourSkiddingCarsNeverFillsItsRoom)
{
    park({0, 0, 0, 0});
    for (s32 car = 0; car < 4; ++car) {
        players[car].velocity = {0, 0, 60};
        players[car].state = 0xF << 18;
        cars[car].skid[0] = 1;
    }
    s32 full_frames = 0;
    for (s32 frame = 0; frame < 180; ++frame) {
        run_frames();
        full_frames += !particles->free;
    }
    EXPECT_EQ(full_frames, 0) << "then all thin out together, and the smoke comes and goes";
}

TEST_F(CarLook, SmokeStaysOutOfAWallThatItsCarSlidesInto)
{
    constexpr f32 wall_x = 6;
    park({0});
    build_track({{cartridge::Material::Wall, {{wall_x, -5, -90}, {wall_x, 20, -90}, {wall_x, 20, 90}, {wall_x, -5, 90}}}});
    put_car(0, 0, 0);
    players[0].orientation = Mat3{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    players[0].velocity = {30, 0, 30};
    players[0].state = 1 << 18, cars[0].skid[0] = 1;
    run_frames(30);
    ASSERT_TRUE(particles->active);
    for (auto puff = particles->active.as<Particle>(); puff; puff = puff->next)
        EXPECT_LT(puff->start.x + puff->way.x + puff->radius + puff->growth, wall_x + 0.01f);
}

TEST_F(CarLook, WingsTrailFromBothSides)
{
    park({0});
    const Mat3& axes = players[0].body_orientation = Mat3{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    cars[0].steered_in_air = 1;
    run_frames(60);
    std::vector<f32> sides;
    for (auto puff = particles->active.as<Particle>(); puff; puff = puff->next)
        sides.push_back(dot(puff->start - players[0].position, axes.right));
    ASSERT_GT(sides.size(), 4u);
    const auto [front, rear, half_width, top] = car_body_sizes[cars[0].type];
    EXPECT_LT(std::ranges::min(sides), -half_width);
    EXPECT_GT(std::ranges::max(sides), half_width);
}

TEST_F(CarLook, AGhostRaisesFaintDust)
{
    race_mode = RaceMode::Ghost;
    park({0}, 1);
    for (s32 car = 0; car < 2; ++car) {
        players[car].velocity = {0, 0, 60};
        cars[car].ground_look[RearLeft] = ground_dusty;
    }
    run_frames(30);
    std::set<u32> thicknesses;
    for (auto puff = particles->active.as<Particle>(); puff; puff = puff->next) thicknesses.insert(puff->colour & 0xFF);
    ASSERT_EQ(thicknesses.size(), 2u);
    EXPECT_NEAR(f32(*thicknesses.begin()) / f32(*thicknesses.rbegin()), 0.5f, 0.02f);
}

TEST_F(CarLook, BurstsRunTheirCourseAndLeaveNothingBehind)
{
    const Instead scorching(battle::place_ground_mark, [](u8*, zarn_context*) {});  // which needs a track
    park({0});
    const s32 before = nodes_in_use();
    const Local<s16> car;
    spawn_burst_effect(car, 1, 0.5f, 0);
    const Node burst = active_objects->node;
    EXPECT_EQ(burst->scale, 0.5f);
    std::set<std::string> steps;
    for (; burst->model_handle != free_node; run_frames()) steps.insert(name_of(burst->model_handle));
    EXPECT_EQ(steps.size(), std::size_t(burst_steps));

    for (s32 i = 0; i < 120; ++i) spawn_burst_effect(car, 1, 1, 1);
    run_frames(120);
    EXPECT_EQ(nodes_in_use(), before);
    EXPECT_EQ(game_object_count, 0);

    expansion_memory_flag = 0;
    selected_track = 0;
    spawn_burst_effect(car, 1, 1, 1);
    EXPECT_EQ(game_object_count, 1) << "a circuit leaves room for the burst, and none for the flash";
}
