#include "game/race/tricks/combos.h"

#include "game/core/race_rules.h"
#include "game/race/tricks/detection.h"

#include <algorithm>

namespace game {

constexpr s32 trick_points[trick_kinds] = {5, 5, 5, 5, 5, 3, 3, 5, 5, 5};
constexpr s32 variety_bonus[trick_kinds + 1] = {0, 0, 0, 10, 20, 40, 60, 80, 100, 500, 1000};  // by the number of kinds

static bool has_any(TrickScore& score, Trick first, Trick last)
{
    return std::any_of(&score.count(first), &score.count(last) + 1, [](s16 count) { return count != 0; });
}

static void reward_pure_turns(TrickScore& score)
{
    const bool spins = score.count(Trick::Spin) != 0;
    score.combo_bonus = spins ? OnlySpins : has_any(score, Trick::BackFlip, Trick::FrontFlip) ? OnlyFlips : OnlyRolls;
    score.multiplier += spins ? 15 : 25;
}

static void reward_flight(TrickScore& score)
{
    if (score.wing_seconds == 0) {
        score.assist_bonus = AssistBonus::NoWings;
        score.multiplier += 7;
    } else if (score.wing_seconds <= 3) {
        score.assist_bonus = AssistBonus::LittleWings;
        score.multiplier += 2;
    }
}

static void score_combo(TrickScore& score)
{
    s32 kinds = 0;
    for (s32 i = 0; i < trick_kinds; ++i) {
        score.race_counts[i] += score.counts[i];
        kinds += score.counts[i] > 0;
    }
    const bool flew_long = score.count(Trick::AirTime) != 0;
    const bool is_pure = has_any(score, Trick::BackFlip, Trick::Spin) && kinds == 1 + flew_long && score.wing_seconds <= 1;
    if (is_pure) reward_pure_turns(score);
    else if (has_any(score, Trick::BackFlip, Trick::Twist) || flew_long) reward_flight(score);
    if (variety_bonus[kinds]) score.combo_bonus = kinds;
    score.multiplier += variety_bonus[kinds];

    score.combo *= std::max(score.multiplier, 1);
    score.total += score.combo;
    score.best_combo = std::max(score.best_combo, score.combo);
}

static void close_combo(TrickScore& score)
{
    score.last_combo = score.combo;
    score.last_combo_bonus = score.combo_bonus;
    score.last_assist_bonus = score.assist_bonus;
    std::ranges::copy(score.counts, score.last_counts);

    std::ranges::fill(score.counts, 0);
    score.combo_bonus = 0;
    score.assist_bonus = AssistBonus::None;
    score.multiplier = 1;
    score.multiplier_steps = score.changes = score.combo = 0;
    score.wing_seconds = 0;
}

static void add_trick(TrickScore& score, Trick trick)
{
    if (score.count(trick) == 0 && score.changes > 0) {
        score.multiplier += 1;
        score.multiplier_steps += 1;
    }
    score.count(trick) += 1;
    score.combo += trick_points[s32(trick)];
}

GAME_ROUTINE(0x800C1B60, void, post_trick_event, a0, t1)(Trick event, s32 player)
{
    TrickScore& score = trick_scores[player];
    score.has_news = 1;
    score.event_time = race_clock;
    score.has_landed = event == Trick::Landing;
    if (u32(event) < trick_kinds) add_trick(score, event);
    if (std::exchange(score.last_event, event) != event) score.changes += 1;
    score.shown_multiplier = score.multiplier;
    if (!score.has_landed) return;

    if (!score.cancelled) score_combo(score);
    close_combo(score);
    forget_running_tricks(player);
}

}
