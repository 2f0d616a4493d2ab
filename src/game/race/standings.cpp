#include "game/race/standings.h"

#include "game/core/race_rules.h"
#include "game/race/tricks/combos.h"
#include "game/vehicle/player.h"

#include <algorithm>
#include <array>
#include <span>

namespace game {

extern Routine<void()> clear_player_slot_bytes;  // reached only by its address

GAME_ROUTINE(0x800F7E30, void, add_player_slot_byte)(s8 player, s8 other, s32 points) { score_matrix[player][other] += points; }

GAME_ROUTINE(0x800F7E70, void, clear_player_slot_bytes)()
{
    for (auto& won : score_matrix) std::ranges::fill(won, 0);
    std::ranges::fill(team_scores, 0);
}

// The more, the better.
static s32 merit_of(s32 car)
{
    const s32 player = cars[car].index;
    if (race_mode == RaceMode::Tricks) return trick_scores[player].total;
    return race_mode == RaceMode::Battle ? s32(players[player].score) : -players[player].race_position;
}

static s32 team_of(s32 car)
{
    const s32 player = cars[car].index;
    return race_mode == RaceMode::Battle ? s32(car_teams[player]) : player;
}

// In 20 minutes a team may win more than team_scores can hold.
static s32 team_merit_of(s32 car)
{
    s32 merit = 0;
    for (s32 other = 0; other < player_count; ++other)
        if (team_of(other) == team_of(car)) merit += merit_of(other);
    return merit;
}

GAME_ROUTINE(0x800F7F3C, void, compute_standings)()
{
    std::array order{0, 1, 2, 3};
    const std::span ranked = std::span(order).first(std::size_t(std::clamp<s32>(player_count, 0, order.size())));
    std::ranges::stable_sort(ranked, std::greater(), merit_of);
    std::ranges::stable_sort(ranked, std::greater(), team_merit_of);

    const auto leads = [&](s32 car) { return team_merit_of(car) == team_merit_of(order[0]); };
    const bool is_tie = std::ranges::any_of(ranked, [&](s32 car) { return leads(car) && team_of(car) != team_of(order[0]); });
    tied_with_leader = 0;
    for (u32 place = 0; place < order.size(); ++place) {
        standings[place] = order[place];
        ties_with_leader[place] = is_tie && place > 0 && place < ranked.size() && leads(order[place]);
        tied_with_leader += ties_with_leader[place];
    }
}

}
