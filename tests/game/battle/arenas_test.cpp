// Whole races of the three kinds that have tracks of their own.

#include "cartridge/battle/arms.h"
#include "game/battle/shots/shots.h"
#include "game/core/clock.h"
#include "game/core/settings.h"
#include "game/frontend/modes.h"
#include "game/library/rotations.h"
#include "game/menus/pause_box.h"
#include "game/race/car_look/models.h"
#include "game/race/course/objects.h"
#include "game/race/standings.h"
#include "game/race/tricks/combos.h"
#include "game/scene/model_handles.h"
#include "game/scene/models.h"
#include "game/scene/viewports.h"
#include "game/scene/views.h"
#include "game/vehicle/placement.h"
#include "game/vehicle/progress.h"
#include "game/vehicle/stand_in/car_build.h"
#include "tests/game/game.h"
#include "tests/game/played.h"

#include <numbers>

using namespace game;

namespace game::battle {
// Declared here so that a test can turn an icon and update it without letting a frame pass.
extern Routine<s32()> update_weapon_icons;
}

namespace {

constexpr f32 half_turn = std::numbers::pi_v<f32>;

// At rest, facing along z unless it is turned.
void move_car(s32 number, const Vec3& place, f32 turn = 0)
{
    // The old place equals the new one and all speeds are zero, so that the next step sees no
    // movement from where the car stood before.
    CarRecord& car = cars[number];
    car.world_position = car.last_world_position = place;
    car.velocity = car.world_velocity = car.angular_velocity = {};
    car.orientation = initial_rotation;
    mat3_rotate_y(turn, car.orientation);
    carry_contact_points(car);
    // Comes after carry_contact_points, since the corners copied must be those of the new place
    // and turn.
    std::ranges::copy(car.world_corner, car.last_world_corner);
}

// Null while it is not there to be taken. A mine has none.
Ptr<SceneObject> find_item(s32 item)
{
    // Goes through the active objects and stops at the first that is armed and carries this item
    // number.
    Ptr<SceneObject> object = scene_objects->active.as<SceneObject>();
    while (object && !(object->item == item && object->state & SceneObject::armed)) object = object->next;
    return object;
}

// Those of its nodes that this view alone shows.
std::vector<Node> icons_of(s32 view, const std::string& model)
{
    std::vector<Node> found;
    for (Node node{0}; node.number < node_count; ++node.number) {
        // Free nodes are passed over before the lookup, since free_node is no model's handle.
        const Ptr<ObjectHeader> header = node->model_handle == free_node ? nullptr : model_header(u16(node->model_handle));
        // The flag bits from 8 upwards hide a node from views. For view 1 of four the pattern has
        // to be 1101: hidden from 0, 2 and 3, and shown in 1.
        if (header && get(address_of(header->name)) == model && (node->flags >> 8 & all_views) == (all_views & ~(1u << view)))
            found.push_back(node);
    }
    return found;
}

class Arenas : public Played {
protected:
    // Gives up as soon as a stage is not reached in time, so the result must be checked. Mode,
    // track, teams and profiles are written before begin_race, and each player gets a team and a
    // profile of their own.
    [[nodiscard]] bool enter(RaceMode mode, s32 track, s32 count)
    {
        if (!reach(state_start_screen, 10)) return false;
        race_mode = mode;
        selected_track = track;
        for (s32 player = 0; player < count; ++player) car_teams[player] = player_inputs[player].profile = player;
        return begin_race(count) && reach(state_race_runs, 5);
    }

    // The car is set two units below the item, which must be gone within half a second. The item
    // itself may be awaited for most_seconds first; with the default it has to be there already.
    [[nodiscard]] static bool take(s32 car, s32 item, f32 most_seconds = 0)
    {
        if (!pass_until([=] { return bool(find_item(item)); }, most_seconds)) return false;
        move_car(car, find_item(item)->world_position - Vec3{0, 2, 0});
        return pass_until([=] { return !find_item(item); }, 0.5f);
    }
};

}

TEST_F(Arenas, FourFightWithEveryWeaponUntilOneHasWon)
{
    play([&] {
        ASSERT_TRUE(enter(RaceMode::Battle, first_battle_track, 4));
        EXPECT_LT(transform_count, 149 - 12) << "also where all drive the type with moving parts";
        const Vec3 stand{-40, 1.3f, -350};

        for (s32 item = first_item; item <= last_item; ++item) {
            if (!is_weapon(item)) continue;
            // The victims take turns: kind 0 meets car 1, kind 1 car 2, kind 2 car 3, and kind 3
            // car 1 again.
            const s32 kind = weapon_of(item), victim = 1 + kind % 3;
            SCOPED_TRACE(testing::Message() << "weapon " << kind);
            ASSERT_TRUE(take(0, item));
            ASSERT_EQ(players[0].weapon, kind);
            players[victim].health = full_health;
            const s32 score = players[0].score;

            // A quarter turn points car 0 from z to x, where the victim stands 55 away. For the
            // ram it is 25, as that is driven into the victim with the A button held and not
            // fired.
            move_car(0, stand, -half_turn / 2);
            move_car(victim, stand + Vec3{kind == weapon::ram ? 25.0f : 55.0f, 0, 0});
            pass(0.8f);
            EXPECT_EQ(icons_of(0, "weapon " + std::to_string(kind)).size(), 1u);
            if (kind == weapon::ram) host.inputs[0]->buttons = pad_a;
            else press(pad_z);
            // A mine is found by item -1 once it is armed. It does its work by touch, so the one
            // who laid it moves away and the victim is set on top of it.
            if (kind == weapon::mine) {
                ASSERT_TRUE(pass_until([] { return bool(find_item(-1)); }, 4));
                EXPECT_EQ(players[0].health, full_health) << "it spares who laid it";
                move_car(0, stand - Vec3{40, 0, 0});
                move_car(victim, find_item(-1)->world_position + Vec3{0, 1.3f, 0});
            }
            ASSERT_TRUE(pass_until([=] { return players[victim].health < full_health; }, 3));
            host.inputs[0]->buttons = 0;

            // Not each weapon takes all health at once. Where one does, the car must show the
            // wreck's model, return within four seconds far from where it stood, have full health
            // again, and bring car 0 one point.
            if (players[victim].health == 0) {
                pass(0.2f);
                EXPECT_EQ(Node(car_models[victim].body)->model_handle, s16(model_handles[model::wreck]));
                ASSERT_TRUE(pass_until([=] { return car_is_in_play(victim) != 0; }, 4));
                EXPECT_GT(vec3_length(cars[victim].world_position - stand), 200);
                EXPECT_EQ(players[victim].health, full_health);
                EXPECT_EQ(players[0].score, score + 1);
            }
            // Moves the victim out of the way of the next weapon: car 2 goes to x 60, z 350, some
            // 700 from the stand.
            move_car(victim, {f32(30 * victim), 1.3f, 350});
        }

        players[1].health = 1;
        ASSERT_TRUE(take(1, item_repair, 15));
        EXPECT_EQ(players[1].health, full_health);

        // One more point ends the battle, and with a health of 1 the next hit brings it.
        battle_point_goal = players[0].score + 1;
        players[2].health = 1;
        move_car(2, players[0].position + Vec3{0, 0, 30});
        pass(1);
        press(pad_z);
        ASSERT_TRUE(reach(state_race_menu, 15));
        EXPECT_EQ(standings[0], 0);
        EXPECT_TRUE(icons_of(0, "emblem 0").empty());
    });
}

TEST_F(Arenas, ATurningWeaponStaysInItsView)
{
    cartridge::ModelFile arms;
    add_arms(arms);
    for (const auto& [count, focal_length] : {std::pair(1, 160.0f), {2, 120}, {4, 80}}) {
        play([&] {
            ASSERT_TRUE(enter(RaceMode::Battle, first_battle_track, count));
            for (s32 kind = 0; kind < cartridge::weapon_models; ++kind) {
                const std::string name = cartridge::weapon_model_name(kind);
                players[0].weapon = kind;
                pass(0.1f);
                // References, so that what update_weapon_icons writes in the loop is seen through
                // them.
                const NodeTransform &icon = *icons_of(0, name).at(0)->transform, &camera = views[0].camera;
                // Screen y grows downwards, so the lowest corner has the largest y and the search
                // starts at 0. The search for the smallest x starts far to the right.
                f32 lowest = 0, farthest_left = 999;
                // About 63 steps of 0.1 make a full turn, so each corner is seen close to its
                // widest swing.
                for (icon_spin_angle = 0; icon_spin_angle < 2 * half_turn; icon_spin_angle += 0.1f) {
                    battle::update_weapon_icons();
                    for (const auto& corners : arms.models.at(name)[0].mesh.triangles)
                        for (const cartridge::Corner& corner : corners) {
                            // Goes from the model's axes to the world and on to the camera's,
                            // where dividing by z gives the place on the screen. With a focal
                            // length of 160, a point 1 below the axis and 4 ahead lies 40 lines
                            // under the centre.
                            const Vec3 place = out_of_axes(corner.position, icon.rotation) + icon.position;
                            const Vec3 seen = into_axes(place - camera.position, camera.rotation);
                            lowest = std::max(lowest, viewports[0].centre_y - focal_length * seen.y / seen.z);
                            farthest_left = std::min(farthest_left, viewports[0].centre_x + focal_length * seen.x / seen.z);
                        }
                }
                EXPECT_LT(lowest, viewports[0].rectangle->bottom) << name << " in " << count << " views";
                EXPECT_GT(farthest_left, viewports[0].rectangle->left) << name << " in " << count << " views";
            }
        });
    }
}

TEST_F(Arenas, WhoWrecksAnotherJustBeforeTheTimeRunsOutHasWon)
{
    play([&] {
        ASSERT_TRUE(reach(state_start_screen, 10));
        setting(Setting::BattleGoal) = s32(BattleGoal::Time);
        setting(Setting::BattleMinutes) = 1;
        ASSERT_TRUE(enter(RaceMode::Battle, first_battle_track, 2));
        ASSERT_TRUE(pass_until([] { return game_clock_remaining() < 1.5f; }, 60));
        players[0].health = 1;
        // Car 1 faces along z, with car 0 standing 30 ahead of it. The shot is fired after 0.6 of
        // the last 1.5 seconds, so it hits before the time is up.
        move_car(1, {-40, 1.3f, -350});
        move_car(0, {-40, 1.3f, -320});
        pass(0.6f);
        press(pad_z, 1);
        ASSERT_TRUE(pass_until([] { return players[0].health == 0; }, 0.5f));
        EXPECT_FALSE(race_finished || players[1].score) << "its point is in the air";
        // The race has to wait for a point already earned, and only then name the winner.
        ASSERT_TRUE(reach(state_race_menu, 15));
        EXPECT_EQ(players[1].score, 1);
        EXPECT_EQ(standings[0], 1);
    });
}

TEST_F(Arenas, WhatLandsAfterTheWinningPointComesTooLate)
{
    play([&] {
        ASSERT_TRUE(reach(state_start_screen, 10));
        setting(Setting::BattleGoal) = s32(BattleGoal::Points);
        // At 30 frames a second the second event comes 0.03 or 0.17 seconds after the first. In
        // neither case may it make a tie.
        for (const s32 frames_between : {1, 5}) {
            ASSERT_TRUE(enter(RaceMode::Battle, first_battle_track, 2));
            // Both are one point short, so whichever event is counted first decides the battle.
            for (const s32 player : {0, 1}) players[player].score = battle_point_goal - 1;
            post_mode_player_event(0, 1, 1);
            pass(f32(frames_between) / 30);
            post_mode_player_event(1, 0, 1);
            ASSERT_TRUE(pass_until([] { return race_finished != 0; }, 3));
            // These presses lead from the finished race to the race menu.
            press_each({pad_start, pad_up, pad_a, pad_right, pad_a});
            ASSERT_TRUE(reach(state_race_menu, 10));
            EXPECT_EQ(players[1].score, battle_point_goal - 1) << frames_between;
            EXPECT_EQ(tied_with_leader, 0) << frames_between;
            // Leaves the results, so that the next round can enter a race afresh.
            leave_results();
        }
    });
}

// The demonstration has no such ground.
TEST_F(Arenas, GroundThatWrecksCostsOnePoint)
{
    play([&] {
        ASSERT_TRUE(reach(state_start_screen, 10));
        setting(Setting::OwnFaults) = 1;
        ASSERT_TRUE(enter(RaceMode::Battle, first_battle_track, 2));
        // Gives the car a second to settle, so that ground_polygon names the ground it stands on.
        pass(1);
        players[0].score = 5;
        for (const s32 number : cars[0].ground_polygon) {
            Small<u16>& flags = track_polygons[number].flags;
            // Only the kind of surface is exchanged; the polygon's other flags stay as they were.
            flags = (flags & ~TrackPolygon::surface_bits) | u32(Surface::Wrecking);
        }
        // Any change ends the wait, so a gain would be noticed as well as a loss. Starting from 5
        // leaves room for both.
        ASSERT_TRUE(pass_until([] { return players[0].score != 5; }, 2));
        EXPECT_EQ(players[0].score, 4);
    });
}

TEST_F(Arenas, ABattleOfTwoStartsAfreshWhateverWasInTheAir)
{
    play([&] {
        ASSERT_TRUE(enter(RaceMode::Battle, first_battle_track, 2));
        pass(0.2f);
        // Counted 0.2 seconds into the race and again at the same moment after the restart. A
        // higher number then would mean that nodes were left over.
        const s32 nodes_at_start = node_count;

        // More mines than the arena keeps.
        const Local<Vec3> place;
        // The mines lie from x -100 to 90 in steps of 10. Afterwards place still names the last of
        // them, beside which car 1 is set.
        for (s32 i = 0; i < 20; ++i) {
            *place = {f32(10 * i - 100), 0, -380};
            build_model_hierarchy(battle::planted_mine_name, parent_by_place, place, false, 0, true, false);
        }
        move_car(1, *place + Vec3{3, 1.3f, 0});
        EXPECT_TRUE(pass_until([] { return players[1].health < full_health; }, 0.5f)) << "the newest goes off";

        ASSERT_TRUE(take(0, first_item));
        // The pause opens right after the shot, while it can still be under way. The restart is
        // then chosen by writing the cursor and the confirmation, each followed by a press of A.
        press(pad_z);
        press(pad_start);
        race_menu_cursor = PauseItem::Restart;
        press(pad_a);
        race_menu_confirm = 1;
        press(pad_a);
        ASSERT_TRUE(reach(state_countdown, 2) && reach(state_race_runs, 5));
        pass(0.2f);
        EXPECT_TRUE(players[0].weapon == weapon::pistol && players[1].health == full_health && !find_item(-1));
        EXPECT_EQ(node_count, nodes_at_start);
        EXPECT_EQ(icons_of(1, "emblem 1").size(), 1u);
    });
}

TEST_F(Arenas, ASpinIsShownAndScored)
{
    play([&] {
        ASSERT_TRUE(enter(RaceMode::Tricks, first_trick_track, 2));
        trick_goal = TrickGoal::Score;
        trick_score_goal = 50;
        // Sixty units up, so that the car has time to turn before it lands.
        move_car(1, {0, 60, -420});
        const auto spin = [] {
            // Renewed at each look, so that nothing slows the turn before one spin has been
            // counted.
            cars[1].angular_velocity = {0, 7, 0};
            return trick_scores[1].count(Trick::Spin) == 1;
        };
        ASSERT_TRUE(pass_until(spin, 2));
        // Stopped at once, or a second spin could be added and change the score.
        cars[1].angular_velocity = {};
        post_trick_event(Trick::BackFlip, 1);
        pass(0.7f);

        const auto height_of = [](const char* name) {
            const Local<ScreenPoint> point;
            point_to_view_space(1, icons_of(1, name).at(0)->transform->position, views[1], nullptr, *point);
            // Here too y grows downwards, so the smaller number belongs to the higher sign.
            return s32(point->y);
        };
        EXPECT_LT(height_of("SPIN"), height_of("BACK FLIP") - 4) << "the older has moved up";
        EXPECT_TRUE(icons_of(0, "SPIN").empty());

        ASSERT_TRUE(pass_until([] { return trick_scores[1].total > 0; }, 4));
        // That makes 90, above the goal of 50, so the race ends and car 1 stands first.
        EXPECT_EQ(trick_scores[1].total, 10 * (1 + 1 + 7)) << "more for a second kind, and without wings";
        ASSERT_TRUE(reach(state_race_menu, 10));
        EXPECT_EQ(standings[0], 1);
        EXPECT_TRUE(icons_of(1, "SPIN").empty());
    });
}

TEST_F(Arenas, EachKindLeadsFromTheMenusToItsResultsAndBack)
{
    play([&] {
        host.connected[1].connected_device = ConnectedDevice::Controller;
        // The second pad needs an input state of its own before it can be pressed.
        host.inputs[1].emplace();
        const auto press_on_to = [&](u32 states) {
            // Pads 0 and 1 press in turn, so that both players confirm. After 30 presses it gives
            // up, and the result is 0 if none of the wanted states has come.
            for (s32 i = 0; i < 30 && !(state_flags & states); ++i) press(pad_a, i % 2);
            return state_flags & states;
        };
        ASSERT_TRUE(reach(state_start_screen, 10));
        pass(1);

        const std::pair<RaceMode, s32> kinds[] = {{RaceMode::Battle, first_battle_track},
                                                  {RaceMode::Tricks, first_trick_track},
                                                  {RaceMode::Obstacles, obstacle_track}};
        for (const auto& [mode, track] : kinds) {
            SCOPED_TRACE(testing::Message() << "mode " << s32(mode));
            ASSERT_TRUE(walk_to(state_main_menu));
            player_count = 2;
            ASSERT_TRUE(press_on_to(state_race_kinds));
            // Moves down until the kind is selected. The limit makes a kind that never comes up
            // fail at the next step and not loop for ever.
            for (s32 i = 0; i < 7 && frontend::modes::selected != s32(mode); ++i) press(pad_down);
            ASSERT_TRUE(press_on_to(race_stages));

            // After the first race, down leads to another of the same kind, which is why the loop
            // can wait for a running race again. After the second, up leads to the main menu.
            for (const bool again : {true, false}) {
                ASSERT_TRUE(reach(state_race_runs, 5));
                ASSERT_TRUE(race_mode == mode && selected_track == track && view_count == 2);
                // Ending by the clock lets all three kinds finish in the same way, here after 0.2
                // seconds.
                battle_goal = BattleGoal::Time;
                game_clock_start_timer(0.2f);
                ASSERT_TRUE(pass_until([] { return state_flags & (state_results | state_race_menu); }, 5));
                ASSERT_TRUE(press_on_to(state_race_menu));
                pass(0.5f);
                press(again ? pad_down : pad_up);
                press(pad_a);
            }
            ASSERT_TRUE(reach(state_main_menu, 2));
        }
    });
}
