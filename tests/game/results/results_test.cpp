// What becomes of a finished race that lies in the game's memory.
#include "game/results/results.h"

#include "game/core/clock.h"
#include "game/core/display_list.h"
#include "game/core/game_state.h"
#include "game/loop/setup.h"
#include "game/race/standings.h"
#include "game/race/tricks/combos.h"
#include "game/results/best_times.h"
#include "game/results/names.h"
#include "game/results/race_menu.h"
#include "game/results/record_updates.h"
#include "game/saves/awards.h"
#include "game/saves/codes.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/records.h"
#include "game/saves/series_state.h"
#include "game/scene/upwards.h"
#include "game/text/element_table.h"
#include "game/text/font.h"
#include "game/text/names.h"
#include "game/text/text_bank.h"
#include "game/vehicle/progress.h"
#include "game/vehicle/slots.h"
#include "tests/game/loaded_game.h"

#include <gmock/gmock.h>

#include <numeric>
#include <regex>

using namespace game;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class Results : public LoadedGame {
protected:
    void SetUp() override
    {
        LoadedGame::SetUp();
        use(select_font_locked, select_font, register_2d_element);
        init_text_bank();
        init_hud_element_pool();
        init_race_globals();
        create_lock(*Ptr<MessageQueue>(0x801497A8), Ptr<Message>(0x80152730));  // of the controllers
        ticks_per_second = 60, seconds_per_tick = 1.0f / 60;
        clear_best_times();
        all_cars_open = all_tracks_open = all_parts_open = 0;
        line_up(1, RaceMode::Single);
    }

    static ProfileRecords& records(s32 player = 0) { return *records_of(profile_of(player_inputs[player])); }

    static void line_up(s32 count, RaceMode mode)
    {
        player_count = view_count = count;
        active_car_count = car_count = most_cars;
        race_mode = mode;
        race_laps = 3;
        for (s32 car = 0; car < most_cars; ++car) cars[car].index = players[car].race_position = car;
        for (s32 player = 0; player < count; ++player) {
            standings[player] = player_inputs[player].port = player;
            profile_of(player_inputs[player]);
        }
        for (auto& list : record_setters) std::ranges::fill(list, -1);
        update_award_tables();
        requested_state_flags = state_results;
    }

    static void finish(s32 player, std::vector<f32> laps)
    {
        std::ranges::copy(laps, lap_times[player]);
        result_laps[player] = s32(laps.size());
        best_lap_times[player] = std::ranges::min(laps);
        players[player].finished = s32(laps.size()) == race_laps;
        players[player].finish_time = std::accumulate(laps.begin(), laps.end(), 0.0f);
    }

    // A frame in which this is pressed.
    static void press(u32 buttons, s32 player = 0, const Routine<void()>& frame = update_results)
    {
        menu_input_pressed = menu_input_repeat = buttons;
        for (s32 i = 0; i < port_count; ++i)
            player_inputs[i].input.pressed = player_inputs[i].input.repeated = i == player ? buttons : 0;
        frame();
    }

    // The texts, each followed by a bar.
    static std::string shown(const ElementDescriptor& element)
    {
        drawn.clear();
        frame_dl_begin();
        element.callback(*Local<HudElement>());
        return std::regex_replace(std::regex_replace(drawn, std::regex("<[^>]*>"), ""), std::regex("@-?\\d+,-?\\d+ "), "|");
    }
};

std::string digits_of(const auto& bytes)
{
    std::string digits;
    for (const s8 byte : bytes) digits += char('0' + byte);
    return digits;
}

Text code_of(std::vector<u32> fields)
{
    begin_record_code(86, 14);
    for (u32 i = 0; const u32 bits : {3, 1, 5, 20, 3, 9, 9, 9, 9, 9, 9}) put_code_bits(fields[i++], bits);
    write_record_code(second_text);
    return second_text;
}

}

// The texts were worked out apart from the game, as numbers of 100 bits in base 32.
TEST_F(Results, ACodeCarriesASeries)
{
    EXPECT_EQ(get(code_of({3, 1, 5, 20, 3, 50, 30, 20, 15, 10, 5})), "5CLAASKG6BWSHSCWAUXB");
    EXPECT_EQ(get(code_of({0, 0, 2, 0x12345, 0, 20, 12, 8, 6, 4, 2})), "ATCPEBSC2AJADABJA68A");

    for (const char* code : {"ATCPEBSC2AJADABJA68A", "5CLAASKG6BWSHSCWAUXB"}) {
        ASSERT_TRUE(decode_record_code(put(first_text, code)));
        make_series_code(second_text);
        EXPECT_EQ(get(second_text), code);
    }
    const SeriesRecord& series = records().series;
    EXPECT_TRUE(series.kind == 3 && series.final_wrecks && series.races_run == 5 && series.seed == 20 && series.stage == 3);
    EXPECT_TRUE(series_entries[1].points == 30 && series_entries[1].standing == 1 &&
                series_entries[1].places[4] == no_series_place);
}

static std::string points_of_all()
{
    std::string points;
    for (const SeriesEntry& entry : series_entries) points += std::to_string(u16(entry.points)) + ' ';
    return points;
}

TEST_F(Results, WhatTwoBeganOneGoesOnWith)
{
    line_up(2, RaceMode::Series);
    series_player = 1;  // who is the first of the series' drivers
    reset_profile_record(0);
    rebuild_series();
    record_series_race(put(first_text, {5, 0, 1, 3, 2, 4}), 100);
    EXPECT_EQ(points_of_all(), "10 0 6 3 0 0 ") << "two players are ranked with two others";
    make_series_code(second_text);

    line_up(1, RaceMode::Series);
    player_inputs[0].save_profile = player_inputs[1].save_profile;
    series_player = 0;
    rebuild_series();
    EXPECT_EQ(points_of_all(), "10 0 6 3 5 2 ");

    std::ranges::fill(current_series()->places[4], 0), std::ranges::fill(current_series()->places[5], 0);
    rebuild_series();
    EXPECT_EQ(points_of_all(), "10 0 6 3 0 0 ") << "a console doesn't keep the places of the last two";

    for (const s32 players : {1, 2}) {
        line_up(players, RaceMode::Series);
        reset_profile_record(1);
        ASSERT_TRUE(decode_record_code(second_text)) << players;
        EXPECT_EQ(points_of_all(), "10 0 6 3 0 0 ");
    }
}

TEST_F(Results, ACodeThatNoSeriesCanHaveIsRefused)
{
    for (const char* code : {"", "5CLAASKG6BWSHSCWAUXC", "5CLAASKG6BWSHSCWAUXBA", "5CLAASKG6BWSHSCWAUX1"})
        EXPECT_FALSE(decode_record_code(put(first_text, code))) << code;
    const std::vector<u32> impossible[] = {
        {4, 0, 1, 0, 0, 10, 6, 4, 3, 2, 1},      // kind
        {0, 0, 8, 0, 0, 80, 48, 32, 24, 16, 8},  // it is over
        {0, 0, 1, 0, 6, 10, 6, 4, 3, 2, 1},      // stage
        {0, 0, 1, 0, 0, 11, 5, 4, 3, 2, 1},      // more than a win
        {0, 0, 1, 0, 0, 10, 6, 4, 3, 2, 2},      // more than all have won
    };
    for (const auto& fields : impossible) EXPECT_FALSE(decode_record_code(code_of(fields))) << testing::PrintToString(fields);
    EXPECT_FALSE(records().series.in_progress);

    for (const auto& [kind, races] : {std::pair{4, 0}, {-1, 0}, {0, 9}, {3, -1}}) {
        reset_profile_record(0);
        records().series.kind = kind, records().series.races_run = races;
        rebuild_series();
        EXPECT_FALSE(records().series.in_progress) << "nor is such a record of a profile taken: " << kind << ' ' << races;
    }
}

// Old codes must keep their meaning. These values come from a second program that draws in the same order.
TEST_F(Results, ASeedAlwaysGivesTheSameSeries)
{
    for (s32 rank = 0; rank < series_drivers; ++rank)
        std::iota(series_ratings[rank], std::end(series_ratings[rank]), 100 * rank);
    reset_profile_record(3);
    records().series.seed = 0x12345;
    records().series.races_run = 23;
    rebuild_series();

    std::string races;
    for (const SeriesRace& race : series_races) races += digits_of(std::span(&race.track, 5)) + ' ';
    EXPECT_EQ(races,
              "01011 10102 00112 21000 30102 50122 31101 00012 40010 30000 50001 01112 10032 51001 31022 11002 41001 51101 "
              "11102 20102 40120 21131 41132 20001 ");
    std::vector<s32> drivers;
    for (s32 i = 1; i < series_drivers; ++i)
        drivers.insert(drivers.end(), {series_entries[i].car_choice, series_entries[i].rating[0]});
    EXPECT_THAT(drivers, ElementsAre(0, 4, 14, 304, 30, 404, 15, 204, 19, 104));
}

TEST_F(Results, TheDriversTryHarderWhileThePlayerLeads)
{
    reset_profile_record(3);
    std::string stages;
    for (s32 race = 0; race < 6; ++race) {
        rebuild_series();
        record_series_race(put(first_text, {0, 1, 2, 3, 4, 5}), 100);
        stages += char('0' + records().series.stage);
    }
    EXPECT_EQ(stages, "344455") << "by a lead of 4 more points with each race";
}

TEST_F(Results, ASeriesGivesAGuestCodesAndInTheEndOpensTheNext)
{
    reset_profile_record(0);
    records().courses[0].distance = 920;  // in tenths of miles; there are tyres for the hundredth
    for (s32 race = 0; race < 8; ++race) {
        line_up(1, RaceMode::Series);
        players[0].trip_distance = 5280;
        rebuild_series();
        std::swap<u8>(players[0].race_position, players[race % 2 * 2].race_position);
        finish(0, {30, 30, 30});
        press(0);
        EXPECT_EQ(series_race_number, race);
        ASSERT_EQ(results_page, race < 7 ? ResultsPage::Code : ResultsPage::Unlocks);
        EXPECT_THAT(shown(results_element),
                    HasSubstr(race < 7 ? "Your code" : "opened|" + get(track_names[4]) + "|Club Series|Mixed Tyres|"));
        for (s32 i = 0; i < 5 && results_page != ResultsPage::None; ++i) press(button_start);
        ASSERT_EQ(requested_state_flags, state_race_menu);
    }
    const SeriesResultRecord& result = records().series_results[0];
    EXPECT_TRUE(result.completed == 1 && result.podiums[0] == 1 && result.best_points == 60 && result.best_time == 720);
    EXPECT_TRUE(series_entries[2].points == 60 && series_entries[2].standing == 1 && series_entries[1].standing == 2);
    EXPECT_EQ(digits_of(open_series[0]), "1100");
    EXPECT_EQ(records().series.checksum, save_checksum(address_of(records().series.in_progress), 72));
}

TEST_F(Results, ASeriesIsNoFasterForACodeOrAWreck)
{
    for (const auto& [by_code, best_time] : {std::pair{true, 0}, {false, 7 * 90 + 600}}) {
        reset_profile_record(0);
        for (s32 race = 0; race < 8; ++race) {
            line_up(1, RaceMode::Series);
            rebuild_series();
            finish(0, {30, 30, 30});
            if (race == 7 && !by_code) result_laps[0] = 0, players[0].finish_time = 5;
            press(0);
            while (results_page != ResultsPage::None) press(button_start);
            if (race != 6 || !by_code) continue;
            make_series_code(second_text);
            ASSERT_TRUE(decode_record_code(second_text));
        }
        EXPECT_EQ(records().series_results[0].best_time, best_time);
    }
}

TEST_F(Results, TimesAreRankedAndGuestsSignThem)
{
    const Instead nobody_to_beat(add_record_holders, [](u8*, zarn_context*) {});  // as in a player's own cartridge
    line_up(3, RaceMode::Single);
    selected_track = 2, track_variant = 1;
    active_car_count = 3;
    (*profile_of(player_inputs[0]))->block = nullptr;  // which doesn't keep the others from their records
    finish(0, {1, 1, 1});
    finish(1, {33, 31, 35});
    finish(2, {31, 36, 29.5f});
    players[2].trip_distance = 5300;
    press(0);

    const CourseRecord &shared = course_record_ram[8], &own = records(2).courses[8];
    EXPECT_THAT(shared.times[best_laps], ElementsAre(29.5f, 31, 31, 33, 35));
    EXPECT_EQ(digits_of(record_setters[best_laps]), "21211");
    EXPECT_THAT(own.times[best_average_laps], ElementsAre(96.5f / 3, 0, 0, 0, 0));
    EXPECT_TRUE(shared.races == 2 && shared.laps == 6 && shared.podiums[1] == 1 && own.distance == 10);
    EXPECT_EQ(own.podiums[2], 0) << "the last of three has beaten nobody";
    EXPECT_EQ(own.checksum, save_checksum(address_of(own.times).as<u8>(), 92));

    ASSERT_EQ(results_page, ResultsPage::Names);
    // From the key that ends to H, to a space, and back to A, which is deleted again.
    for (const u32 button :
         {button_down, button_a, button_up, button_right, button_a, button_down, button_left, button_a, button_b, button_start})
        press(button, 2);
    press(0);
    EXPECT_EQ(results_page, ResultsPage::Names) << "it waits for the other player";
    retrace_count += 601 * 60;
    press(0), press(0);

    ASSERT_EQ(results_page, ResultsPage::BestTimes);
    EXPECT_THAT(shown(results_element), HasSubstr("Best laps|1|st|H|0:29.500|2|nd|Player 2|0:31.000|3|rd|H|0:31.000|"));
    press(button_right);
    const std::string averages = shown(results_element);
    EXPECT_THAT(averages, testing::ContainsRegex(R"(1\|st\|H\|0:32.166\|.*3\|rd\|[A-Z]+ [A-Z]\.\|0:33\.[0-9]{3}\|)"));
    press(button_left), press(button_left);
    EXPECT_EQ(shown(results_element), averages) << "the made-up drivers stay";
    press(button_a);
    EXPECT_EQ(requested_state_flags, state_race_menu);
}

TEST_F(Results, TheOtherModesKeepSums)
{
    line_up(1, RaceMode::Tricks);
    selected_track = 15, trick_goal = TrickGoal::Time, trick_minutes = 3, race_clock = 185;
    trick_scores[0].total = 1800, trick_scores[0].best_combo = 400, trick_scores[0].race_counts[9] = 7;
    update_mode_records();
    trick_scores[0].total = 500, race_clock = 20;
    update_mode_records();
    trick_scores[0].total = 850, trick_goal = TrickGoal::Score, race_clock = 89;
    update_mode_records();
    const TrickRecord& tricks = records().tricks[1];
    EXPECT_TRUE(tricks.score == 3150 && tricks.best_combo == 400 && tricks.best_score_per_minute == 600 &&
                tricks.minutes == 5 && tricks.tricks[9] == 21);

    line_up(1, RaceMode::Obstacles);
    selected_track = obstacle_track;
    for (const auto& [laps, time] : {std::pair{1, 50.0f}, {0, 20}, {1, 60}}) {
        result_laps[0] = laps, players[0].finish_time = f32(laps) * time, race_clock = time;
        update_mode_records();
    }
    const ObstacleRecord& obstacles = obstacle_record_ram[0];
    EXPECT_TRUE(obstacles.best_time == 50 && obstacles.seconds == 130 && obstacles.races == 3 && obstacles.finishes == 2);

    line_up(4, RaceMode::Battle);
    selected_track = 13;
    std::ranges::copy(std::array{2, 0, 1, 3}, standings.begin());
    std::ranges::copy(std::array{0, 1, 2, 2}, car_teams.begin());
    ties_with_leader[1] = 1;
    score_matrix[0][0] = -1, score_matrix[0][1] = 5, score_matrix[2][0] = 3;
    update_mode_records();
    std::string wins;
    for (s32 player = 0; player < 4; ++player) wins += char('0' + records(player).battles[7].wins);
    EXPECT_EQ(wins, "1011") << "the winner, his team, and who ties with him";
    EXPECT_TRUE(records().battles[7].kills == 5 && records().battles[7].deaths == 4);
}

TEST_F(Results, AwardsOpenAtTheirThresholds)
{
    const auto awards = [] {
        update_award_tables();
        return digits_of(open_tracks[0]) + ' ' + digits_of(open_cars[0]) + ' ' + digits_of(open_series[0]) + ' ' +
               digits_of(open_transmissions[0]) + ' ' + digits_of(open_engines[0]) + ' ' + digits_of(open_tyres[0]) + ' ' +
               digits_of(open_chassis[0]);
    };
    const std::string at_first = "1111001111000010000 1111110000000 1000 11000000 111000000 10010 111100";
    records().courses[0].distance = 1000, records().courses[11].distance = 999;
    records().battles[7].kills = 99;
    records().tricks[0].score = 99'999;
    for (s32 track = 0; track < 3; ++track) records().courses[track].coins = track ? 0xFFFF : 0x7FFF;
    EXPECT_EQ(awards(), at_first);

    records().courses[11].distance = 1000;
    records().battles[0].kills = 1;
    records().tricks[3].score = 1;
    records().courses[0].coins = 0xFFFF;
    records().series_results[1].podiums[2] = 1;
    EXPECT_EQ(awards(), "1111011111100011000 1111110100000 1010 11110000 111000000 10010 111100");
    expansion_memory_flag = 0;
    EXPECT_THAT(awards(), HasSubstr(" 1001 "));
    all_cars_open = all_tracks_open = all_parts_open = 1;
    EXPECT_EQ(awards(), "1111111111111111111 1111111111111 1101 11111100 111111111 11111 111111");
}

TEST_F(Results, NamesAreCensoredAndTheOldestMakesRoom)
{
    for (const auto& [name, censored] : {std::pair{"CHEAT", "!!!!!"},
                                         {"A CCH.E-ATT 1", "A !!!!!!!!! 1"},
                                         {"CHEATCHEAT", "!!!!!!!!!!"},
                                         {"CHEA", "CHEA"},
                                         {"CHEAP T", "CHEAP T"}}) {
        EXPECT_EQ(censor_name(put(first_text, name)), std::string(name) != censored);
        EXPECT_EQ(get(first_text), censored);
    }

    const auto store = [](char letter) { return store_name_in_table(put(first_text, {letter})); };
    for (s32 number = 0; number < 20; ++number) record_tables[number % 12][2][number / 12] = store(char('A' + number));
    EXPECT_EQ(store('A'), 0);
    record_tables[7][2][0] = nobody;
    EXPECT_EQ(record_tables[7][2][0] = store('Y'), 7) << "it owned nothing";
    last_name_numbers[0] = 0, last_name_numbers[1] = 1;
    EXPECT_EQ(store('Z'), 1);
    EXPECT_TRUE(last_name_numbers[0] == 0 && last_name_numbers[1] == nobody) << "the second player was B, not Z";
    EXPECT_EQ(record_tables[1][2][0], 13) << "the oldest has lost his record, and the next one moves up";
}

TEST_F(Results, ATimeWithoutANameIsShownAsNobodyElses)
{
    insert_best_time(selected_course(), best_laps, 1, nobody);
    const ShownTimes shown = shown_times(best_laps);
    EXPECT_THAT(shown.owners, testing::Each(testing::Ge(most_names)));
    EXPECT_THAT(shown.times, testing::Each(testing::Gt(1)));
}

// With a player's own cartridge, guests are called nothing until they enter a name.
TEST_F(Results, AGuestWithoutNameKeepsHisRecord)
{
    const auto store = [](const char* name) { return store_name_in_table(put(first_text, name)); };
    const s32 nameless = record_tables[0][best_laps][0] = store("");
    EXPECT_NE(store("H"), nameless);
    EXPECT_EQ(store(""), nameless);
}

TEST_F(Results, TheMenuOffersWhatTheModeAllowsAboveItsTables)
{
    const struct {
        RaceMode mode;
        const char *menu, *details;
    } cases[] = {
        {RaceMode::Single,
         "Results|Lap times|Race again|Other track|Other car|Main menu|Time|Best lap|Place|Player "
         "2|1:39.250|0:31.000|1st|Player 1|-|0:40.000|2nd|",
         "Player 1|Player 2|Time|-|1:39.250|Best lap|0:40.000|0:31.000|Lap 1|0:40.000|0:33.250|Lap 2|-|0:31.000|Lap "
         "3|-|0:35.000|"},
        {RaceMode::Series, "Results|Lap times|Main menu|Time|Best lap|Player 2|", "Lap 3|"},
        {RaceMode::Tricks, "Player 2|700|90|Player 1|0|0|", "Best combo|0|90|Back flips|0|0|Front flips|0|4|"},
        {RaceMode::Battle, "Details|Race again|Other track|Other car|Main menu|Points|Wrecks|Player 2|2|1|Player 1|0|3|",
         "Points|0|2|Player 1|0|3|Player 2|0|-1|"},
        {RaceMode::Practice, "Results|Other track|Other car|Main menu|", nullptr},
    };
    for (const auto& expected : cases) {
        line_up(2, expected.mode);
        finish(0, {40}), finish(1, {33.25f, 31, 35});
        standings[0] = players[0].race_position = 1, standings[1] = players[1].race_position = 0;
        trick_scores[1].total = 700, trick_scores[1].best_combo = 90, trick_scores[1].race_counts[1] = 4;
        players[1].score = 2, score_matrix[1][0] = 3, score_matrix[1][1] = -1;

        press(0, 0, run_race_menu_state);
        EXPECT_THAT(shown(race_menu_element), HasSubstr(expected.menu));
        if (expected.details) {
            press(button_a, 0, run_race_menu_state);
            EXPECT_THAT(shown(race_menu_element), HasSubstr(expected.details));
            press(button_b, 0, run_race_menu_state);
        }
        for (const u32 button : {button_up, button_a}) press(button, 0, run_race_menu_state);
        EXPECT_TRUE(requested_state_flags == state_start_screen && target_screen_flags == state_main_menu);
    }
}
