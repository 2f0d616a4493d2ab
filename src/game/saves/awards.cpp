/*
 * Works out from the saved records what each player may choose, and writes it as 0 or 1 into the
 * tables of open things. update_award_tables does this for each player in the race: it adds up
 * coins, distance, kills and trick scores and holds the sums against the amounts below. The other
 * routines just read the tables, so their answers are as old as the last update. Three switches
 * open cars, tracks with series, or parts regardless of the sums.
 */
#include "game/saves/awards.h"

#include "game/core/data/heap.h"
#include "game/saves/coins.h"
#include "game/saves/records.h"

#include <algorithm>

namespace game {

namespace {

// Each coin is one bit, silver in the low byte and gold in the high one. A value of 0x0103 adds
// two silver coins and one gold.
struct FoundCoins {
    s32 silver = 0, gold = 0;

    void add(u16 coins)
    {
        silver += count_set_bits(coins & 0x00FF, 16);
        gold += count_set_bits(coins & 0xFF00, 16);
    }
};

}

constexpr s32 first_cars = 6, first_circuits = 4;
constexpr s32 transmissions_of_battles = 2;  // the last ones, which nobody can choose

// What each thing takes; 0 for those that are open from the start.
constexpr s32 miles_for_transmissions[] = {0, 0, 200, 200, 500, 500};
constexpr s32 miles_for_engines[] = {0, 0, 0, 250, 500, 800, 1200, 1600, 2000};
constexpr s32 miles_for_tyres[] = {0, 300, 1200, 100, 600};
constexpr s32 miles_for_chassis[] = {0, 0, 0, 150, 400, 700};
constexpr s32 kills_for_battle_tracks[] = {0, 0, 0, 0, 100, 250, 500, 1000};
constexpr s32 score_for_trick_tracks[] = {0, 100'000, 250'000, 500'000, 1'000'000};  // the last opens the obstacles

// Writes one byte for each amount, so things must have room for as many. The amounts need not
// rise: 150 miles open tyres 0 and 3, which take 0 and 100, but not tyre 1, which takes 300.
static void open_by(s32 earned, std::span<const s32> needed, Small<s8>* things)
{
    std::ranges::transform(needed, things, [=](s32 amount) { return amount == 0 || earned >= amount; });
}

static void award_cars(s32 player, const ProfileRecords& records)
{
    FoundCoins races, tricks;
    for (s32 track = 0; track < circuits; ++track) races.add(records.courses[track].coins);
    for (const TrickRecord& record : records.tricks) tricks.add(record.coins);

    // In the order of the cars after the first six, so six and seven fill the row of 13. The last
    // car takes every coin of both colours, 160 in all.
    const bool earned[] = {races.silver >= 48,
                           races.gold >= 24,
                           races.gold >= 36,
                           tricks.silver >= 32,
                           tricks.gold >= 16,
                           tricks.gold >= 24,
                           races.silver + races.gold + tricks.silver + tricks.gold == 2 * (48 + 32)};
    std::ranges::copy(earned, std::fill_n(open_cars[player], first_cars, 1));
}

static void award_parts(s32 player, const ProfileRecords& records)
{
    u32 distance = 0;
    for (const CourseRecord& record : records.courses) distance += record.distance;
    // Ten units of distance make a mile, and the rest is dropped: 2509 gives 250, just enough for
    // engine 3. With the switch on, the largest number passes every amount.
    const s32 miles = all_parts_open == 1 ? std::numeric_limits<s32>::max() : s32(distance) / 10;

    open_by(miles, miles_for_transmissions, open_transmissions[player]);
    // These two stay closed even when all_parts_open is set.
    std::fill_n(open_transmissions[player] + std::size(miles_for_transmissions), transmissions_of_battles, 0);
    open_by(miles, miles_for_engines, open_engines[player]);
    open_by(miles, miles_for_tyres, open_tyres[player]);
    open_by(miles, miles_for_chassis, open_chassis[player]);
}

// Takes a pointer because a player may have no records. His sums are then 0, which still opens the
// first circuits and the tracks that take nothing.
static void award_tracks(s32 player, Ptr<ProfileRecords> records)
{
    s32 kills = 0, score = 0;
    if (records) {
        for (const BattleRecord& record : records->battles) kills += record.kills;
        for (const TrickRecord& record : records->tricks) score += s32(record.score);
    }
    // Closes the later circuits as well, so award_series has to come afterwards to open two of
    // them again.
    for (s32 track = 0; track < circuits; ++track) open_tracks[player][track] = track < first_circuits;
    // 300 kills open the first six battle tracks; the seventh takes 500.
    open_by(kills, kills_for_battle_tracks, open_tracks[player] + first_battle_track);
    open_by(score, score_for_trick_tracks, open_tracks[player] + first_trick_track);
}

// A place on the podium opens the next series, and with it its new track. The third needs the larger memory.
static void award_series(s32 player, const ProfileRecords& records)
{
    const auto on_podium = [&](s32 kind) {
        return std::ranges::any_of(records.series_results[kind].podiums, [](u16 count) { return count > 0; });
    };
    auto& series = open_series[player];
    series[0] = 1;
    series[1] = on_podium(0) || series_reached[0];
    // series_reached starts at kind 1, so its index is one below that of the series.
    series[2] = expansion_memory_flag && (on_podium(1) || series_reached[1]);
    // Without the larger memory nobody can drive series 2, so a podium in series 1 opens this one
    // instead.
    series[3] = on_podium(expansion_memory_flag ? 2 : 1) || series_reached[2];
    open_tracks[player][first_circuits] = series[1];
    open_tracks[player][first_circuits + 1] = series[2];
}

GAME_ROUTINE(0x800F7620, s32, frontend_table_get_13)(s32 player, s32 type) { return open_cars[player][type]; }
GAME_ROUTINE(0x800F75EC, s32, frontend_table_get_8)(s32 player, s32 kind) { return open_transmissions[player][kind]; }
GAME_ROUTINE(0x800F7604, s32, frontend_table_get_9)(s32 player, s32 engine) { return open_engines[player][engine]; }
GAME_ROUTINE(0x800F75D0, s32, frontend_table_get_5)(s32 player, s32 kind) { return open_tyres[player][kind]; }
GAME_ROUTINE(0x800F75B0, s32, frontend_table_get_6)(s32 player, s32 kind) { return open_chassis[player][kind]; }

GAME_ROUTINE(0x800F2A28, void, update_award_tables)()
{
    for (s32 player = 0; player < player_count; ++player) {
        const Ptr<ProfileRecords> records = records_of(player_inputs[player].save_profile);
        // Without records and with the switch off, the player's row of cars is left as it was; so
        // are his parts.
        if (all_cars_open == 1) std::ranges::fill(open_cars[player], 1);
        else if (records) award_cars(player, *records);

        if (records) award_parts(player, *records);

        if (all_tracks_open == 1) {
            std::ranges::fill(open_tracks[player], 1);
            std::ranges::fill(open_series[player], 1);
            // Even the switch for all tracks cannot open this series without the larger memory.
            open_series[player][2] = expansion_memory_flag != 0;
        } else {
            award_tracks(player, records);
            if (records) award_series(player, *records);
        }
    }
}

static bool is_open_to_a_player(const auto& table, s32 choice)
{
    // Looks only at the rows of those taking part, as update_award_tables leaves the other rows
    // untouched.
    return std::any_of(table.begin(), table.begin() + player_count, [=](const auto& row) { return row[choice] != 0; });
}

GAME_ROUTINE(0x800F7644, s32, any_player_record_flag_set)(s32 track) { return is_open_to_a_player(open_tracks, track); }
GAME_ROUTINE(0x800F7564, s32, any_player_byte_set)(s32 kind) { return is_open_to_a_player(open_series, kind); }

}
