/*
 * Plays short battles frame by frame and checks what weapons, blasts, shields, pickups, notices,
 * the health bar and ground marks do to cars, scores and pools. Most tests place cars around
 * player 0, arm and fire, run some frames or seconds, then compare health, ammunition or counts
 * with fixed numbers. The fixture puts a single movable plane in place of the track, which a test
 * may tilt or stand up as a wall. Leaks are found by taking the counts of nodes and sprite quads
 * before the action and comparing them afterwards, and by asking that the pools have nothing
 * active.
 */
#include "game/battle/ground_marks.h"
#include "game/battle/powers.h"
#include "game/battle/screens/battle_screen.h"
#include "game/battle/screens/notices.h"
#include "game/battle/shots/casings.h"
#include "game/battle/shots/firing.h"
#include "game/battle/shots/shot_looks.h"
#include "game/core/profiles.h"
#include "game/core/settings.h"
#include "game/library/rotations.h"
#include "game/race/standings.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"
#include "game/track/queries.h"
#include "tests/game/battle/arena.h"

#include <cmath>
#include <numbers>

using namespace battle;

namespace {

struct Battle : Arena {
    inline static NodeTransform plane;  // the only thing that shots meet besides cars

    // Stands in for the track's segment test. It takes the signed heights of both ends over the
    // plane, reports a hit only for a segment that goes from the upper side to the lower, and
    // moves the end to the crossing. With heights 3 and -1 the end moves to 3/4 of the way. The
    // small tolerance lets a segment that starts on the plane, a rounding error below it, still
    // hit.
    const Instead cast{track_segment_cast, [](u8*, zarn_context* cpu) {
                           const Vec3& start = read<const Vec3&>(*cpu, reg::a0);
                           Vec3& end = read<Vec3&>(*cpu, reg::a1);
                           const f32 from = dot(start - plane.position, plane.rotation.up);
                           const f32 to = dot(end - plane.position, plane.rotation.up);
                           const bool enters = from >= -0.01f && to < 0 && to < from;
                           if (enters) end = start + (end - start) * (from / (from - to));
                           read<Mat3&>(*cpu, reg::a2) = plane.rotation;
                           cpu->r[reg::v0] = enters;
                       }};

    void SetUp() override
    {
        Arena::SetUp();
        start_battle();
    }

    static void start_battle()
    {
        Arena::start_battle();
        // The plane is static and outlives a test, so each start must level it again after a test
        // or case that has turned it.
        plane = {initial_rotation, {}};
    }
};

s32 lost_by(s32 car) { return full_health - players[car].health; }

void heal(s32 car)
{
    players[car].health = full_health;
    cars[car].wrecked = 0;
}

void turn_around(s32 car) { mat3_rotate_y(std::numbers::pi_v<f32>, players[car].orientation); }

s64 nodes_in_use()
{
    // The first node_count entries can include freed ones, so those marked free_node are left out.
    return std::count_if(nodes.begin(), nodes.begin() + node_count,
                         [](const ObjectNode& node) { return node.model_handle != free_node; });
}

bool all_pools_are_free()
{
    const Pool* const pools[] = {&*address_of(shots),   &*address_of(shot_visuals),   &*address_of(impacts),
                                 &*address_of(casings), &*address_of(trail_emitters), &*address_of(trail_segments)};
    return std::ranges::none_of(pools, [](const Pool* pool) { return bool(pool->active); });
}

// Tests call this for each point before build_pickup_spawn_table, so that the points and their
// count are there when the table is built.
Ptr<SceneObject> add_spawn_point()
{
    const Ptr<SceneObject> point = pool_alloc_entry(scene_objects).as<SceneObject>();
    point->state = SceneObject::spawn_point;
    point->node_number = node_alloc(0, address_of(point->transform), {}, 0).number;
    count_pickup_spawn_point();
    return point;
}

}

// A shot that lingers for many frames must not hit in each.
TEST_F(Battle, EachWeaponHitsOnceAndLeavesNothingBehind)
{
    // The bounds are the total damage of one shot over its whole life. The shock waves show the
    // fall with distance: 800 at 25 behind, 400 at 70 aside, 200 at 100 ahead.
    const struct {
        s8 kind;
        f32 aside, ahead;
        s32 least, most;
    } cases[] = {
        {weapon::pistol, 15, 60, 80, 80},         {weapon::cannon, 0, 60, 400, 400},
        {weapon::machine_gun, -15, 60, 114, 114}, {weapon::grenade, 0, 50, 400, 800},
        {weapon::missile, 40, 150, 800, 960},     {weapon::missile, -40, 150, 800, 960},
        {weapon::rocket, 0, 90, 490, 520},        {weapon::shock_wave, 0, -25, 800, 800},
        {weapon::shock_wave, 70, 0, 400, 400},    {weapon::shock_wave, 0, 100, 200, 200},
    };
    flight_rules->rocket_lingers = flight_rules->shot_lingers = 0.1f;
    run_battle();
    // The baseline is taken after one frame, so that what the battle itself sets up in that frame
    // does not look like a leak.
    const s64 nodes_before = nodes_in_use(), quads_before = sprite_quad_count;
    for (const auto& [kind, aside, ahead, least, most] : cases) {
        SCOPED_TRACE(testing::Message() << "weapon " << s32(kind) << " at " << aside << ", " << ahead);
        put_car(1, aside, ahead);
        // More than the 960 that the strongest case may cost, so the car survives each shot and
        // the full damage can be read.
        players[1].health = 2000;
        arm(0, kind);
        run_seconds(1);  // to aim
        fire(0, kind);
        EXPECT_EQ(players[0].ammunition, 2);
        // Changing to the pistol takes the fired weapon off the car, so that what it still carries
        // does not keep nodes or pool entries in use when they are counted.
        arm(0, weapon::pistol);
        run_seconds(3);
        EXPECT_GE(2000 - players[1].health, least);
        EXPECT_LE(2000 - players[1].health, most);
        EXPECT_EQ(lost_by(0), 0);
        EXPECT_TRUE(all_pools_are_free());
        EXPECT_EQ(nodes_in_use(), nodes_before);
        EXPECT_EQ(sprite_quad_count, quads_before);
    }
    // The last case was a shock wave, so the force read here is the one it left on the car.
    EXPECT_GT(cars[1].external_force.y, 0) << "a shock wave lifts";
}

TEST_F(Battle, WhatAShellCosts)
{
    // Each case changes one thing about a car 60 ahead. The wall is the plane stood up at z = 55
    // with its upper side towards the shooter: a segment from z = 50 to 58 has heights 5 and -3
    // and is cut at 5/8, which is z = 55. A ram quarters the damage only when it faces the shell.
    // In the last case the cars overlap and the shell is spent on car 2, though car 1 is a little
    // nearer.
    const struct {
        const char* when;
        void (*prepare)();
        s32 damage;
    } cases[] = {
        {"of the same team", [] { car_teams[1] = 0; }, 0},
        {"out of play", [] { players[1].collides = 0; }, 0},
        {"behind a wall", [] { plane = {{{1, 0, 0}, {0, 0, -1}, {0, 1, 0}}, {0, 0, 55}}; }, 0},
        {"with a ram, from behind", [] { arm(1, weapon::ram); }, 400},
        {"with a ram, from ahead", [] { arm(1, weapon::ram), turn_around(1); }, 100},
        {"under a full shield", [] { players[1].battle_flags = battle_shield_is_full; }, 100},
        {"before a car that is later in the records", [] { put_car(2, 0, 61); }, 0},
    };
    for (const auto& [when, prepare, damage] : cases) {
        start_battle();
        put_car(1, 0, 60);
        // Must follow put_car, since a case may turn the placed car or set another one beside it.
        prepare();
        fire(0, weapon::cannon);
        run_battle(10);
        EXPECT_EQ(lost_by(1), damage) << when;
    }
}

// The expected losses fit 800 * (1 - d * d / 900) squared, with no damage from 30 units on. At 15
// units that is 800 * 0.75 * 0.75 = 450. Car 3 is just as far away, but it stands behind the blast
// and so meets it with its ram, which leaves a quarter: 112.5, cut to 112.
TEST_F(Battle, ABlastWeakensWithTheDistance)
{
    put_car(1, 15, 0), put_car(2, -30, 0), put_car(3, 0, -15);
    arm(3, weapon::ram);
    apply_splash_damage(players[0].position, players[0].position + Vec3{0, 0, 1}, 0, 900, 800);
    EXPECT_EQ(lost_by(1), 450);
    EXPECT_EQ(lost_by(2), 0);
    EXPECT_EQ(lost_by(3), 112);
}

TEST_F(Battle, AGrenadeFliesAndBouncesAsTheFormulasSay)
{
    // On a tilted plane the normal is not vertical, so a bounce that merely turned the vertical
    // speed round would fail.
    mat3_rotate_z(0.3f, plane.rotation);
    players[0].velocity = {0, 0, 20};
    const Ptr<ModeShot> grenade = fire(0, weapon::grenade);
    const f32 start = place_on(players[0], muzzle_of(players[0], weapon::grenade)).y, step = clock_frame_seconds;
    const f32 fall = 2.5f * gravity * step;

    Vec3 before{};
    // The speed falls before the position moves, so after n frames the fall adds up to 1 + 2 + ...
    // + n steps, for example 6 after three frames. The count starts at 1 because the grenade has
    // already moved once when fire returns.
    for (f32 n = 1; !(grenade->flags & ModeShot::has_hit); ++n) {
        ASSERT_NEAR(grenade->position.y, start + n * 75 * std::sin(0.5f) * step - fall * step * n * (n + 1) / 2, 0.01);
        ASSERT_NEAR(grenade->velocity.z, 20 + 75 * std::cos(0.5f), 0.01);
        // The velocity is kept with the next frame's fall already taken off, so when that frame
        // brings the hit, this is the speed at which the grenade met the plane.
        before = grenade->velocity - Vec3{0, fall, 0};
        run_battle();
    }
    const Vec3& normal = plane.rotation.up;
    // Keeps the part along the plane and reverses the part along the normal, scaled by the bounce.
    // With a bounce of 0.4, a speed of -10 into the plane becomes -10 + 1.4 * 10 = 4 away from it.
    const Vec3 expected = before - normal * ((1 + flight_rules->grenade_bounce) * dot(before, normal));
    EXPECT_LT(vec3_length(grenade->velocity - expected), 0.01f);
}

TEST_F(Battle, AMissileThatSeeksForLongKeepsItsAxesSquare)
{
    // The target is over 1600 units away and the missile flies 100 a second, so after 14 seconds
    // it is still steering, and the small errors of hundreds of turns have had time to add up.
    put_car(1, 600, 1500, 300);
    const Ptr<ModeShot> missile = fire(0, weapon::missile);
    run_seconds(14);
    const auto& [right, up, forward] = missile->orientation;
    EXPECT_NEAR(missile->speed(), 100, 0.1);
    EXPECT_NEAR(dot(right, up), 0, 0.001);
    EXPECT_NEAR(vec3_length(forward), 1, 0.01);
    EXPECT_LT(vec3_length(cross(right, up) - forward), 0.02f);
}

TEST_F(Battle, WeaponsWorkTheSameAtEveryFrameRate)
{
    for (const f32 frame_rate : {30.0f, 60.0f, 144.0f}) {
        SCOPED_TRACE(frame_rate);
        clock_frame_seconds = 1 / frame_rate;
        start_battle();
        put_car(1, 1300, 1500);
        const Ptr<ModeShot> missile = fire(0, weapon::missile);
        run_seconds(0.5f);
        // Turning is given per thirtieth of a second: half a second is 15 steps of 0.035, or 0.525
        // radians. The target lies at about 0.71, so the missile is still turning and its rate can
        // be measured. The tolerance is a little more than one step.
        EXPECT_NEAR(std::atan2(missile->orientation.forward.x, missile->orientation.forward.z), 0.5f * 30 * 0.035f, 0.04f);

        put_car(1, 600, 1500);
        players[0].aim_yaw = 0;
        arm(0, weapon::cannon);
        run_seconds(0.5f);
        // Again 15 steps, here of 0.012, make 0.18 radians, while the car lies at about 0.38, so
        // the aim has not arrived yet.
        EXPECT_NEAR(players[0].aim_yaw, 0.5f * 30 * 0.012f, 0.013f);

        arm(2, weapon::mine);
        run_battle(2);
        players[2].velocity = {0, 0, 60};
        const Ptr<ModeShot> mine = fire(2, weapon::mine);
        const f32 start = mine->position.z;
        run_seconds(0.9f);
        // At a steady 60 the mine would go 54 units in 0.9 seconds. It must slow down, and by the
        // same amount at each frame rate.
        EXPECT_NEAR(mine->position.z - start, 28, 2);
    }
}

TEST_F(Battle, OnlyTheMachineGunFiresWhileTheButtonIsHeld)
{
    // Only held is set, never pressed, so the cannon of player 1 must keep its five shots while
    // the machine gun uses up its own and gives way to the pistol.
    player_inputs[0].input.held = player_inputs[1].input.held = fire_button;
    arm(0, weapon::machine_gun, 5);
    arm(1, weapon::cannon, 5);
    run_battle(7);
    EXPECT_EQ(players[0].ammunition, 3);
    run_seconds(1);
    EXPECT_EQ(players[0].weapon, weapon::pistol);
    EXPECT_EQ(players[0].ammunition, weapon::never_runs_out);
    EXPECT_EQ(players[1].ammunition, 5);
}

TEST_F(Battle, AMineWaitsOnItsCarAndIsPlantedOnce)
{
    // The replacement is a plain function without captures, so its counter must be static, and is
    // set to zero here because it would outlast the test.
    static s32 planted;
    planted = 0;
    const Instead planting(build_model_hierarchy, [](u8*, zarn_context*) { planted += 1; });
    flight_rules->shot_lingers = 0.1f;

    arm(0, weapon::mine);
    run_seconds(6);
    put_car(0, 50, 50);
    run_battle();
    // The car was moved in one jump, so a mine still near it must have followed the car in that
    // frame. Carrying it costs no ammunition.
    EXPECT_LT(vec3_length(shots->active.as<ModeShot>()->visual->transform.position - players[0].position), 5);
    EXPECT_EQ(players[0].ammunition, 3);

    players[0].velocity = {0, 0, 150};
    fire(0, weapon::mine);
    run_seconds(5);
    EXPECT_EQ(planted, 1);
    EXPECT_EQ(players[0].ammunition, 2);

    player_inputs[0].input.pressed = drop_button;
    run_battle();
    EXPECT_TRUE(all_pools_are_free()) << "the next one goes with the weapon";
}

TEST_F(Battle, AFullPoolCostsOneShotOrOnePicture)
{
    // Taking the head of the free list makes the pool look full. The shots fail meanwhile and take
    // no entry, so putting the same head back restores the list.
    const Ptr<void> free_shots = std::exchange(shots->free, nullptr);
    fire(0, weapon::cannon);
    fire(1, weapon::mine);
    EXPECT_TRUE(players[0].ammunition == 3 && players[0].cooldown == 0 && players[0].flash_frames == 0);
    shots->free = free_shots;
    fire(1, weapon::mine);
    EXPECT_EQ(players[1].ammunition, 2);

    // Nothing can be shown any more, by the pools or by the quads.
    for (const bool by_pools : {false, true}) {
        // Takes sprite quads until none is left. It is repeated for the second round, because
        // shots of the first may have given some back.
        while (sprite_quad_alloc(4, nullptr, 0, nullptr, 0, false)) {}
        if (by_pools)
            for (const auto* pool : {&shot_visuals, &impacts, &casings, &trail_emitters}) (*pool)->free = nullptr;
        put_car(1, 0, 60);
        for (const s8 kind : {weapon::mine, weapon::shock_wave, weapon::machine_gun, weapon::rocket}) {
            heal(1);
            players[0].aim_pitch = -0.04f;
            fire(0, kind);
            run_seconds(1.1f);
            // The shots pool still works here, so damage must come even without pictures. The mine
            // is exempt, and so is the shock wave once the picture pools are empty.
            EXPECT_TRUE(lost_by(1) > 0 || kind == weapon::mine || (by_pools && kind == weapon::shock_wave)) << s32(kind);
        }
    }
}

TEST_F(Battle, AShotThatRunsOutBetweenTwoFramesGivesItsTrailBack)
{
    fire(0, weapon::missile)->life = 0.1f;
    run_battle(3);
    EXPECT_TRUE(trail_segments->active);
    // With frames this long the missile's life ends inside a frame instead of at its edge, and its
    // trail segments must still return to their pool.
    clock_frame_seconds = 0.08f;
    run_seconds(1);
    EXPECT_TRUE(all_pools_are_free());
}

TEST_F(Battle, EveryWayOutTakesTheWeaponAndItsLooksOffTheCar)
{
    void (*const ways[])() = {
        [] { players[0].ammunition = 0; },
        [] { player_inputs[0].input.pressed = drop_button; },
        [] { cars[0].wrecked = 1; },
        [] { reset_player_mode_fields(0); },
    };
    run_battle();
    const s64 nodes_before = nodes_in_use();
    for (const s8 kind : {weapon::ram, weapon::cannon, weapon::machine_gun})
        for (const auto way_out : ways) {
            // The wrecked case leaves the car wrecked, so it is mended before the next way out is
            // tried.
            heal(0);
            measure_body(cars[0]);
            const f32 front = cars[0].corner[FrontLeft].z, radius = cars[0].radius;
            // Spoils both measurements after the true ones are saved, so the comparison below
            // holds only if losing the ram has the body measured again.
            if (kind == weapon::ram) cars[0].corner[FrontLeft].z = cars[0].radius = 10;
            arm(0, kind);
            run_battle();
            const u32 hiding = node_disabled | node_hidden_in(1);
            EXPECT_FALSE(Node(car_models[0].weapon)->flags & hiding);
            way_out();
            run_battle(2);
            // Either flag is enough to hide the weapon, whereas above neither may be set.
            EXPECT_TRUE(Node(car_models[0].weapon)->flags & hiding);
            EXPECT_TRUE(players[0].weapon == weapon::pistol && cars[0].corner[FrontLeft].z == front &&
                        cars[0].radius == radius);
            EXPECT_EQ(nodes_in_use(), nodes_before);
        }
}

TEST_F(Battle, AShieldGrowsHoldsAndShrinks)
{
    PlayerRecord& player = players[0];
    const auto raise = [&] {
        player.battle_flags = battle_shielded | battle_shield_grows;
        player.shield_scale = 0.15f;
        run_seconds(0.5f);
    };
    const s64 nodes_before = nodes_in_use();
    raise();
    EXPECT_EQ(player.shield_scale, shield_sizes[0]);
    EXPECT_EQ(nodes_in_use(), nodes_before + 1);
    // This makes 30.2 seconds since the shield was raised, and it must still be full. At 30.4 it
    // must already be shrinking.
    run_seconds(29.7f);
    EXPECT_EQ(player.battle_flags, battle_shielded | battle_shield_is_full);
    run_seconds(0.2f);
    EXPECT_EQ(player.battle_flags, battle_shielded | battle_shield_shrinks);

    // The plus signs turn the lambdas into function pointers, as a list needs one common type. The
    // first ending relies on the shield that is already shrinking, and raise() provides a new one
    // for each of the others.
    for (const auto end : {+[] { run_seconds(0.5f); }, +[] { reset_player_mode_fields(0); }, +[] { cars[0].wrecked = 1; }}) {
        end();
        run_battle();
        EXPECT_EQ(player.battle_flags, 0u);
        EXPECT_EQ(nodes_in_use(), nodes_before);
        raise();
    }
}

TEST_F(Battle, ATranslucentCarShowsWhenItFires)
{
    PlayerRecord& player = players[0];
    player.battle_flags = battle_translucent;
    player.translucent_time = 2;
    player.translucent_alpha = 255;
    player.fade_state = fade_out;
    player.fade_time = 1;
    run_battle(10);
    // Ten frames take 80 off 255, which is 8 a frame.
    EXPECT_EQ(player.translucent_alpha, 175);
    run_seconds(1);
    EXPECT_EQ(player.translucent_alpha, u8(translucent_alphas[0]));
    fire(0, weapon::cannon);
    EXPECT_EQ(player.translucent_alpha, u8(translucent_alphas[6]));
    run_battle(6);
    EXPECT_EQ(u8(Node(car_models[0].weapon)->colour), 48);
    run_seconds(2);
    EXPECT_TRUE(player.battle_flags == 0 && player.translucent_alpha == 255);
}

TEST_F(Battle, SpawnersChangeTheirPointsAndWaitForOne)
{
    // One frame per second keeps the long waits cheap: 110 seconds are 110 frames.
    clock_frame_seconds = 1;
    for (const s32 count : {0, 1, 2, 4}) {
        reset_race_scene_state(0);
        std::vector<Ptr<SceneObject>> points;
        for (s32 i = 0; i < count; ++i) points.push_back(add_spawn_point());
        build_pickup_spawn_table(false);
        const auto point_of = [&](s16 item) {
            const auto has_it = [=](Ptr<SceneObject> point) {
                return point->state & SceneObject::armed && point->item == item;
            };
            const auto found = std::ranges::find_if(points, has_it);
            return found == points.end() ? nullptr : *found;
        };

        run_seconds(110);
        // Three kinds of item share the points and each needs one of its own, so with fewer than
        // three points some must wait.
        EXPECT_EQ(bool(point_of(item_repair)) + bool(point_of(item_shield)) + bool(point_of(item_translucency)),
                  std::min(count, 3));
        for (s32 round = 0; count == 4 && round < 20; ++round) {
            const Ptr<SceneObject> last = point_of(item_repair);
            ASSERT_TRUE(last);
            // Disarming the point stands for a car that takes the item. The repair must be away
            // after 5 seconds and not at the same point after 17. That it has returned at all is
            // proved by the ASSERT of the next round.
            last->state &= ~SceneObject::armed;
            run_seconds(5);
            EXPECT_FALSE(point_of(item_repair));
            run_seconds(12);
            EXPECT_NE(point_of(item_repair), last);
        }
    }
}

TEST_F(Battle, PointsCountWhenTheirNoticesLandAndNoneIsLost)
{
    const Instead drawing(draw_text_in_color, [](u8*, zarn_context*) {});
    player_count = 2;
    const auto draw = [](s32 frames) {
        while (frames--) draw_notices();
    };
    apply_player_damage(players[0], players[1], full_health);
    // The car is already wrecked by the first call, so this second one must not bring another
    // point.
    apply_player_damage(players[0], players[1], full_health);
    draw(41);
    // The pause begins one frame before the notice lands. A notice under way still lands and
    // counts on the 42nd frame.
    open_menu_number = 1;
    EXPECT_TRUE(cars[1].wrecked && players[0].score == 0);
    draw(1);
    EXPECT_TRUE(players[0].score == 1 && score_matrix[0][1] == 1);

    for (s32 i = 0; i < 5; ++i) push_player_event(0, 1, 1);
    draw(50);
    EXPECT_EQ(players[0].score, 2) << "the others wait in the pause";
    open_menu_number = 0;
    draw(50);
    EXPECT_EQ(players[0].score, 6);

    for (const bool costs : {false, true}) {
        setting(Setting::OwnFaults) = costs;
        for (const s32 player : {0, 1}) push_player_event(player, player, -1);
        draw(50);
        // A fault of one's own lowers the score only if the setting says so, and never below zero,
        // so player 1 stays at 0. The matrix counts it both times, hence -2 below.
        EXPECT_TRUE(players[0].score == 6 - costs && players[1].score == 0);
    }
    EXPECT_TRUE(score_matrix[0][0] == -2 && score_matrix[1][1] == -2);

    race_was_cut_short = 1;
    for (s32 i = 0; i < 5; ++i) push_player_event(1, 0, 1);
    EXPECT_EQ(players[1].score, 0) << "the battle is over";
}

TEST_F(Battle, AmongManyTheVictimIsToldWhoItWas)
{
    make_font();
    set_text_depth(0);
    const Instead choosing(select_font_locked, [](u8*, zarn_context*) {});
    // The second text area serves as the table of string pointers, and the first holds the one
    // string that is needed.
    text_bank_strings = second_text.as<Text>();
    text_bank_strings[wrecked_by_text] = put(first_text, "Wrecked by %s");
    const Local<Profile> profile;
    profile->name[0] = 'A';
    guest_profiles[0] = profile;

    push_player_event(0, 1, 1);
    draw_notices();
    EXPECT_NE(drawn.find("Wrecked by A"), std::string::npos) << drawn;
}

TEST_F(Battle, TheHealthBarShrinksAndReddens)
{
    // The right edge fits 8 + 47 * health / 800, cut to a whole number: 560 gives 40.9, so 40.
    // Health above 800 draws no longer bar. Red rises until 400, where it equals green, and then
    // green falls.
    const struct {
        s16 health;
        s32 right;
        u32 colour;
    } cases[] = {{900, 55, 0x00E000}, {800, 55, 0x00E000}, {560, 40, 0x70E000},
                 {400, 31, 0xE0E000}, {200, 19, 0xE03800}, {0, 8, 0xE00000}};
    init_hud_element_pool();
    HudElement& bar = *create_hud_element(box_element, 0, 0);
    bar.width = 64;
    bar.detail = 2 << 4 | 1;
    for (const auto& [health, right, colour] : cases) {
        players[2].health = health;
        ASSERT_EQ(draw_health_bar(bar), HudResult::Keep);
        EXPECT_EQ(bar.right, right) << health;
        // The shift drops the lowest byte, so only red, green and blue are compared.
        EXPECT_EQ(*bar.colour.as<PaletteHeader>()->colours.as<u32>() >> 8, colour) << health;
    }
    player_count = 2;
    // The bar belongs to players[2], who is not in a battle of two, so it asks to be removed.
    EXPECT_EQ(draw_health_bar(bar), HudResult::Remove);
}

TEST_F(Battle, GroundMarksNeedLevelGroundAndTakeTurns)
{
    static f32 slope;
    const Instead probe(track_ground_probe, [](u8*, zarn_context* cpu) {
        const Vec3 point = read<Vec3&>(*cpu, reg::a0);
        read<Vec3&>(*cpu, reg::a1) = {point.x, slope * point.z, point.z};
        cpu->r[reg::v0] = 1;
    });
    reset_ground_marks();
    const s32 first = sprite_quad_count;
    slope = 0.3f;
    place_ground_mark({}, 0);
    slope = 0.2f;
    // The slope of 0.2 is allowed, as the marks of car 0 below show, so it is the raised rear
    // wheel alone that prevents this mark.
    cars[1].clearance[RearRight] = 9;
    place_ground_mark({}, 1);
    EXPECT_EQ(sprite_quad_count, first);

    for (s32 i = 0; i < 26; ++i) place_ground_mark({f32(i), 0, 0}, 0);
    EXPECT_EQ(sprite_quad_count, first + 25);
    // There are 25 quads, so the 26th mark, at x = 25, takes over the first. Its corner lies 6
    // units to the side, and vertices count in sixteenths: 16 * 19 = 304.
    EXPECT_EQ(sprite_quads[first].vertices[0].position.x, 16 * (25 - 6));
    EXPECT_FALSE(sprite_quads[first].flags & quad_hidden);
    for (s32 i = 0; i < 5; ++i) EXPECT_EQ(sprite_quads[first + i].vertices[0].colour, ground_mark_colours[i]);
}
