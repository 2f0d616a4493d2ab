#include "cartridge/image.h"
#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/race/tricks/combos.h"
#include "game/race/tricks/detection.h"
#include "game/vehicle/player.h"
#include "game/vehicle/upwards.h"
#include "tests/game/game.h"

#include <numbers>

using namespace game;

namespace {

constexpr f32 turn = 2 * std::numbers::pi_v<f32>, frame = 1.0f / 32;
constexpr u32 no_wheels = 0, all_wheels = 0xF, left_wheels = 0x5, front_wheels = 0x3, rear_wheels = 0xC;

// The second player's car, so that a mix-up of players shows.
class Tricks : public Game {
protected:
    void SetUp() override
    {
        Game::SetUp();
        cartridge::write_to_memory();
        player_count = 2;
        clock_frame_seconds = frame;
        clock_frame_ticks = 2;
        cars[0].scripted_step = cars[1].scripted_step = -1;
        clear_player_race_states();
    }

    static TrickScore& score() { return trick_scores[1]; }

    static void move(f32 seconds, u32 grounded, const Vec3& angles = {})
    {
        for (s32 w = 0; w < 4; ++w) {
            cars[1].ground_look[w] = grounded >> w & 1 ? ground_plain : ground_none;
            cars[1].clearance[w] = grounded >> w & 1 ? 0 : 3;
        }
        players[1].rotation = angles * (frame / seconds);
        for (f32 time = 0; time < seconds; time += frame) {
            race_clock = race_clock + frame;
            update_trick_detection();
        }
    }

    static void land() { move(1.25f, all_wheels); }
};

}

TEST_F(Tricks, ThreeKindsWithoutWingsMakeThreeHundred)
{
    move(2, no_wheels, {turn, 0, 0});
    move(0.25f, no_wheels, {-0.1f, 0, 0});
    move(2, no_wheels, {0, turn * 1.05f, 0});
    move(1.25f, no_wheels);
    move(0.5f, all_wheels);
    EXPECT_EQ(score().total, 0) << "the car must stay down for a second";
    land();
    EXPECT_EQ(score().total, 300);
    EXPECT_EQ(score().last_combo_bonus, 3);
    EXPECT_EQ(score().last_assist_bonus, AssistBonus::NoWings);
    EXPECT_EQ(trick_scores[0].total, 0);
}

TEST_F(Tricks, TwoSpinsWithALittleHelpMakeAHundredAndSixty)
{
    cars[1].steered_in_air = 1;
    move(0.5f, no_wheels, {0, -turn / 2, 0});
    cars[1].steered_in_air = 0;
    move(1.5f, no_wheels, {0, -turn * 1.5f, 0});
    land();
    EXPECT_EQ(score().total, 160);
    EXPECT_EQ(score().last_combo_bonus, OnlySpins);
}

TEST_F(Tricks, FlipsAloneAreWorthMoreThanSpins)
{
    move(2, no_wheels, {2 * turn, 0, 0});
    land();
    EXPECT_EQ(score().total, 260);
    EXPECT_EQ(score().last_combo_bonus, OnlyFlips);
}

// On its roof, say. As the game does: a right roll goes on.
TEST_F(Tricks, ALeftRollEndsWhereTheCarLiesStill)
{
    move(1, no_wheels, {0, 0, -turn / 2});
    move(0.25f, no_wheels);
    move(1, no_wheels, {0, 0, -turn / 2});
    EXPECT_EQ(score().count(Trick::LeftRoll), 0);
}

TEST_F(Tricks, EachMoveIsTakenForWhatItIs)
{
    const struct {
        f32 seconds;
        u32 grounded;
        Vec3 angles;
        Trick trick;
        s32 count;
    } moves[] = {
        {2, no_wheels, {-turn, 0, 0}, Trick::FrontFlip, 1},
        {2, no_wheels, {5.5f, 0, 0}, Trick::BackFlip, 1},  // nearly whole when it lands
        {2, no_wheels, {4.5f, 0, 0}, Trick::BackFlip, 0},
        {2, no_wheels, {0, 0, -turn}, Trick::LeftRoll, 1},
        {2, no_wheels, {0, 0, 2 * turn}, Trick::RightRoll, 2},
        {2, no_wheels, {turn, 4, 0}, Trick::Twist, 1},
        {7.5f, no_wheels, {}, Trick::AirTime, 3},
        {0.2f, left_wheels, {}, Trick::TwoWheels, 0},
        {1.5f, left_wheels, {}, Trick::TwoWheels, 2},
        {0.5f, rear_wheels, {}, Trick::FrontUp, 1},
        {0.5f, front_wheels, {}, Trick::RearUp, 1},
    };
    for (const auto& [seconds, grounded, angles, trick, count] : moves) {
        clear_player_race_states();
        post_trick_event(Trick::Landing, 1);
        move(seconds, grounded, angles);
        land();
        for (s32 kind = 0; kind < trick_kinds; ++kind)
            EXPECT_EQ(score().race_counts[kind], Trick(kind) == trick ? count : 0)
                << "trick " << s32(trick) << ", kind " << kind;
    }
}

TEST_F(Tricks, AWreckLosesItsCombo)
{
    move(3, no_wheels, {0, 1.9f * turn, 0});
    players[1].wreck_state = WreckState::Waits;
    move(0.5f, no_wheels, {0, turn, 0});
    reset_trick_state(1);
    players[1].wreck_state = WreckState::None;
    land();
    EXPECT_EQ(score().total, 0);
    EXPECT_EQ(score().last_counts[s32(Trick::Spin)], 1);
}

TEST_F(Tricks, ARaceWaitsForItsLastTrick)
{
    race_finished = 1;
    move(4, no_wheels);
    move(1.5f, all_wheels);
    EXPECT_FALSE(scoring_is_over);
    move(1, all_wheels);
    EXPECT_TRUE(scoring_is_over);
}
