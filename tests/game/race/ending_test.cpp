#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/race/ending.h"
#include "game/race/standings.h"
#include "game/race/tricks/combos.h"
#include "game/race/tricks/detection.h"
#include "game/vehicle/slots.h"
#include "tests/game/loaded_game.h"

#include <gmock/gmock.h>

using namespace game;
using testing::ElementsAre;

namespace {

class Ending : public LoadedGame {
protected:
    static void line_up(RaceMode mode, s32 count)
    {
        race_mode = mode;
        active_car_count = player_count = count;
        race_laps = 3;
        race_finished = race_was_cut_short = 0;
        clock_frame_seconds = 0.5f;
        clock_frame_ticks = 2;
        game_clock_start_timer(60);
        for (s32 i = 0; i < count; ++i) {
            cars[i].index = player_inputs[i].car = car_teams[i] = players[i].race_position = i;
            cars[i].driver = Driver::Player;
            players[i].input = address_of(player_inputs[i]);
        }
    }

    // -1 when it doesn't end.
    static s32 frames_until_end()
    {
        for (s32 frames = 1; frames < 40; ++frames)
            if (watch_for_end()) return frames;
        return -1;
    }

    static std::vector<s32> list(const Global<u8[4]>& places) { return {places.begin(), places.begin() + player_count}; }
};

}

TEST_F(Ending, LapsEndWhenAllPlayersHaveFinishedAndStand)
{
    line_up(RaceMode::Single, 2);
    players[0].race_position = 4;
    players[1].finished = 1;
    EXPECT_EQ(frames_until_end(), -1);
    players[0].finished = 1;
    cars[0].speed = 6;
    EXPECT_EQ(frames_until_end(), -1);
    cars[0].speed = 5;
    clock_frame_ticks = 0;
    EXPECT_EQ(frames_until_end(), 1) << "also in a picture between two of the console's";
    EXPECT_FALSE(race_finished);
    EXPECT_THAT(list(standings), ElementsAre(1, 0));
    EXPECT_FALSE(race_was_cut_short);
}

TEST_F(Ending, WhereWrecksAreFinalSeveralPlayersWaitFourSeconds)
{
    line_up(RaceMode::Single, 2);
    wrecks_are_final = players[0].finished = players[1].finished = 1;
    cars[1].laps_done = race_laps;
    EXPECT_EQ(frames_until_end(), 10);
}

TEST_F(Ending, AClockCutsShortWhoeverHasNotArrived)
{
    for (const s32 laps : {2, 3}) {
        line_up(RaceMode::Obstacles, 1);
        cars[0].laps_done = laps;
        EXPECT_EQ(frames_until_end(), -1);
        game_clock_start_timer(0);
        EXPECT_EQ(frames_until_end(), 2);
        EXPECT_EQ(race_was_cut_short, laps < 3);
    }
}

TEST_F(Ending, TricksEndByTheirGoalOnceTheLastIsScored)
{
    line_up(RaceMode::Tricks, 3);
    trick_goal = TrickGoal::Wrecks;
    trick_wreck_goal = player_inputs[0].resets = player_inputs[2].resets = 2;
    EXPECT_EQ(frames_until_end(), -1);
    EXPECT_FALSE(race_finished);
    EXPECT_EQ(players[2].race_state, RaceState::Retires);

    trick_goal = TrickGoal::Score;
    trick_score_goal = trick_scores[1].total = trick_scores[2].total = 500;
    EXPECT_EQ(frames_until_end(), -1);
    EXPECT_TRUE(race_finished);
    scoring_is_over = 1;
    EXPECT_EQ(frames_until_end(), 1);
    EXPECT_THAT(list(standings), ElementsAre(1, 2, 0));
    EXPECT_THAT(list(ties_with_leader), ElementsAre(0, 1, 0));
    EXPECT_EQ(tied_with_leader, 1);

    trick_scores[2].total += 1;
    compute_standings();
    EXPECT_THAT(list(ties_with_leader), ElementsAre(0, 0, 0)) << "a tie is forgotten";
    EXPECT_EQ(tied_with_leader, 0);
}

TEST_F(Ending, ABattleIsWonByATeam)
{
    line_up(RaceMode::Battle, 4);
    battle_goal = BattleGoal::Points;
    battle_point_goal = 5;
    car_teams[1] = 3;
    players[0].score = players[3].score = 3;
    players[1].score = 1;
    EXPECT_EQ(frames_until_end(), -1);
    EXPECT_THAT(list(last_point_announced), ElementsAre(0, 0, 0, 1));
    players[1].score = 2;
    EXPECT_EQ(frames_until_end(), 2);
    EXPECT_THAT(list(standings), ElementsAre(3, 1, 0, 2));
}

TEST_F(Ending, ATeamWinsByWhatItHasWonTogetherHoweverTheBattleEnds)
{
    const struct {
        std::array<s32, 4> teams, scores;
        std::vector<s32> order, ties;
    } battles[] = {
        {{0, 0, 1, 1}, {3, 0, 2, 2}, {2, 3, 0, 1}, {0, 0, 0, 0}},     {{0, 0, 1, 1}, {3, 2, 3, 1}, {0, 1, 2, 3}, {0, 0, 0, 0}},
        {{0, 0, 1, 1}, {3, 1, 2, 2}, {0, 2, 3, 1}, {0, 1, 1, 1}},     {{0, 1, 2, 3}, {4, 2, 4, 0}, {0, 2, 1, 3}, {0, 1, 0, 0}},
        {{0, 1, 1, 1}, {90, 60, 60, 60}, {1, 2, 3, 0}, {0, 0, 0, 0}},
    };
    for (const BattleGoal goal : {BattleGoal::Time, BattleGoal::Points})
        for (const auto& [teams, scores, order, ties] : battles) {
            line_up(RaceMode::Battle, 4);
            battle_goal = goal;
            battle_point_goal = 4;
            game_clock_start_timer(0);
            std::ranges::copy(teams, car_teams.begin());
            for (s32 player = 0; player < 4; ++player) players[player].score = scores[player];
            EXPECT_GT(frames_until_end(), 0);
            EXPECT_EQ(list(standings), order) << testing::PrintToString(scores);
            EXPECT_EQ(list(ties_with_leader), ties) << testing::PrintToString(scores);
        }
}
