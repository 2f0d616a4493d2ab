#include "enhancements/memory_history.h"
#include "enhancements/race_memory.h"
#include "enhancements/races.h"
#include "enhancements/rewind.h"
#include "game/core/clock.h"
#include "game/core/frame.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/hud/standing.h"
#include "game/menus/pause_box.h"
#include "game/race/course/objects.h"
#include "game/race/ending.h"
#include "game/results/results.h"
#include "game/saves/ghost_files.h"
#include "game/saves/notes.h"
#include "game/saves/profile_files.h"
#include "game/sound/effects.h"
#include "game/sound/groups.h"
#include "game/text/text_layer.h"
#include "game/vehicle/car_sounds.h"
#include "game/vehicle/player.h"
#include "game/vehicle/simulation.h"
#include "settings/settings.h"
#include "tests/game/played.h"

#include <gmock/gmock.h>

#include <cmath>
#include <set>

using namespace game;
using namespace dravik;
using testing::IsEmpty;

namespace game::frontend::modes {
extern Routine<s32(s32 mode)> mode_is_available;
}

namespace {

using Words = std::vector<u32>;

Words words_of(MemoryRange range) { return {&*Ptr<u32>(range.start), &*Ptr<u32>(range.end)}; }

bool contains(const std::vector<MemoryRange>& ranges, u32 address)
{
    return std::ranges::any_of(ranges, [=](MemoryRange range) { return address >= range.start && address < range.end; });
}

class Races : public Played {
protected:
    bool is_held = false;

    // From the start screen on, with the hooks that the program sets.
    void play_enhanced(const std::function<void()>& script)
    {
        rewind_enabled = save_ghosts_on = true;
        play([&] {
            lift_race_limits();
            offer_rewind([this] { return is_held; });
            ASSERT_TRUE(reach(state_start_screen, 10));
            script();
        });
    }

    void TearDown() override
    {
        Played::TearDown();
        rewind_enabled = false;
    }

    void start(RaceMode mode, s32 players = 1)
    {
        race_mode = mode;
        ASSERT_TRUE(begin_race(players));
        ASSERT_TRUE(reach(state_race_runs, 5));
    }

    void leave()
    {
        race_end_request = 1;
        EXPECT_TRUE(pass_until([] { return state_flags & (state_results | state_race_menu); }, 5));
        leave_results();
    }

    // What the player does depends on the race's tick alone.
    void drive_to(s32 tick, f32 swerving = 0.4f)
    {
        const auto step = [&] {
            host.inputs[0] = {.buttons = pad_a, .stick_x = swerving * std::sin(f32(race_ticks / 20))};
            return race_ticks >= tick;
        };
        EXPECT_TRUE(pass_until(step, f32(tick - race_ticks) / 60 + 1));
    }

    // It stays held.
    void rewind_to(s32 tick)
    {
        is_held = true;
        EXPECT_TRUE(pass_until([=] { return race_ticks <= tick; }, f32(race_ticks - tick) / 60 + 0.2f));
    }

    void create_driver()
    {
        const Local<u8> name(16);
        name[0] = 'Z';
        ASSERT_TRUE(load_profile(player_inputs[0].save_profile = create_profile(0, name)));
    }

    // Ends a ghost race as if at the finish, says yes if asked, and tells whether the pak has the ghost.
    bool finish_and_save()
    {
        players[0].finished = 1;
        players[0].finish_time = race_clock;
        race_end_request = 1;
        host.inputs[0].emplace();
        EXPECT_TRUE(reach(state_results, 2));
        pass(0.2f);
        if (results_page == ResultsPage::Ghost)
            for (const u16 button : {pad_down, pad_a, pad_down, pad_a}) press(button);
        leave_results();
        return bool(open_ghosts->first);
    }
};

}

TEST_F(Races, EachOptionMakesItsDifference)
{
    const auto ghosts_in_pak = [&] {
        if (!open_profiles->first) create_driver();
        start(RaceMode::Ghost);
        return s32(finish_and_save());
    };
    const auto races_offered = [&] {
        connect(3);
        return frontend::modes::mode_is_available(s32(RaceMode::Single)) +
               frontend::modes::mode_is_available(s32(RaceMode::Practice)) +
               frontend::modes::mode_is_available(s32(RaceMode::Ghost));
    };
    const auto in_race = [&](s32 players, s32 (*look)()) {
        return [=, this] {
            setting(Setting::ComputerCars) = 5;
            race_mode = RaceMode::Single;
            EXPECT_TRUE(begin_race(players));
            pass(0.2f);
            const s32 seen = look();
            request_game_state(state_race_runs);
            leave();
            return seen;
        };
    };
    const auto count_cars = [] { return s32(car_count); };
    const auto map_width = [] { return *Ptr<s32>(0x801161C4); };
    const auto position_in_wreck = [] {
        static bool is_written;
        is_written = false;
        cars[0].wrecked = 1;
        queue_text.instead = [](u8*, zarn_context*) { is_written = true; };
        draw_hud_race_position(*Local<HudElement>());
        queue_text.instead = nullptr;
        return s32(is_written);
    };
    const struct {
        const char* name;
        std::atomic<bool>& option;
        std::function<s32()> observe;
        s32 original, enhanced;
    } cases[] = {
        {"ghosts", save_ghosts_on, ghosts_in_pak, 0, 1},
        {"position", race_position_always, in_race(1, position_in_wreck), 0, 1},
        {"modes", race_players_up_to_four, races_offered, 0, 2},
        {"cars beside three", race_players_up_to_four, in_race(3, count_cars), 3, 6},
        {"cars beside four", race_players_up_to_four, in_race(4, count_cars), 4, 5},
        {"map", split_screen_map_large, in_race(4, map_width), 48, 64},
    };
    play_enhanced([&] {
        for (const auto& row : cases)
            for (const bool is_on : {false, true}) {
                row.option = is_on;
                EXPECT_EQ(row.observe(), is_on ? row.enhanced : row.original) << row.name;
            }
    });
}

TEST_F(Races, AfterARewindTheSameInputsDriveTheSameRace)
{
    const auto race_state = [] {
        const u32 first = address_of(cars).address;
        return std::pair(words_of({first, first + u32(most_cars * sizeof(CarRecord))}), game_clock_remaining());
    };
    play_enhanced([&] {
        start(RaceMode::Single);
        ASSERT_EQ(car_count, most_cars);
        drive_to(400);
        const auto first_run = race_state();

        cars[0].wrecked = 1;
        drive_to(460);
        ASSERT_EQ(player_inputs[0].resets, 1);
        rewind_to(200);
        EXPECT_NEAR(race_clock, 200.0 / 60, 0.04);
        EXPECT_FALSE(car_sounds_started[0]);
        is_held = false;
        drive_to(400);

        EXPECT_EQ(race_state(), first_run);
        EXPECT_EQ(player_inputs[0].resets, 0);
        EXPECT_TRUE(sound_is_active(car_sounds[0].engine[0].handle));
        EXPECT_NE(sound_group_song, no_song);
    });
}

TEST_F(Races, AGhostRecordedAcrossARewindIsSavedAndDrivesToTheSamePlace)
{
    play_enhanced([&] {
        create_driver();
        start(RaceMode::Ghost);
        drive_to(200, 1);
        rewind_to(60);
        is_held = false;
        drive_to(240, -0.3f);
        const Vec3 place = cars[0].world_position;
        drive_to(250);
        ASSERT_TRUE(finish_and_save());

        car_ghosts[1] = open_ghosts->first.as<Ptr<GhostRecord>>();
        start(RaceMode::Ghost);
        ASSERT_EQ(car_count, 2);
        drive_to(150);
        rewind_to(100);
        is_held = false;
        drive_to(240);
        EXPECT_EQ(vec3_length(cars[1].world_position - place), 0);
    });
}

TEST_F(Races, ARewindEndsAtTheStartInAPauseWithItsOptionAndAtTheFinish)
{
    const auto ticks_in = [](f32 seconds) {
        const s32 before = race_ticks;
        pass(seconds);
        return race_ticks - before;
    };
    play_enhanced([&] {
        setting(Setting::ComputerCars) = 0;
        start(RaceMode::Single);
        const s32 first_tick = race_ticks;
        const f32 whole_time = game_clock_remaining();
        drive_to(60);
        is_held = true;
        pass(2);
        EXPECT_NEAR(race_ticks, first_tick, 2);
        EXPECT_NEAR(game_clock_remaining(), whole_time, 0.1);
        is_held = false;
        drive_to(180);

        rewind_to(150);
        press(pad_start);
        ASSERT_EQ(open_menu_box(), MenuBox::Pause);
        is_held = false;
        const f32 time_left = game_clock_remaining();
        EXPECT_EQ(ticks_in(1), 0);
        EXPECT_NEAR(game_clock_remaining(), time_left, 0.05);
        const auto things = things_in_use();
        press(pad_start);
        EXPECT_EQ(ticks_in(0.5f), 30);
        EXPECT_TRUE(car_sounds_started[0]);
        rewind_to(90);  // from before the pause
        press(pad_start);
        EXPECT_EQ(things_in_use()[3], things[3]) << "the menu opens as it did";
        press(pad_start);

        rewind_enabled = false;
        pass(0.1f);
        EXPECT_EQ(ticks_in(0.5f), 30);
        EXPECT_TRUE(race_sounds_enabled && car_sounds_started[0]);
        rewind_enabled = true;
        pass(0.1f);
        EXPECT_EQ(ticks_in(0.5f), 0) << "what was before is forgotten";
        is_held = false;

        drive_to(300);
        players[0].finished = 1;
        pass(0.1f);
        is_held = true;
        EXPECT_EQ(ticks_in(0.3f), 18);
        leave();
        start(RaceMode::Single, 2);
        EXPECT_EQ(ticks_in(0.5f), 30) << "in two views";
    });
}

TEST_F(Races, ARewindGoesBackAMinuteAndNoFurther)
{
    play_enhanced([&] {
        start(RaceMode::Practice);
        pass(1);
        race_ticks += longest_rewind - 30;
        cars[0].last_tick = race_ticks;
        pass(0.2f);
        const s32 last = race_ticks;
        is_held = true;
        pass(61);
        EXPECT_NEAR(race_ticks, last - longest_rewind, 4);
    });
}

// Whatever changes there belongs to another thread, and lacks its Live.
TEST_F(Races, WhatARewindPutsBackIsTheRacesAlone)
{
    constexpr Global<Ptr<void>> planted_data{0x80150E68 + 4 * kind_planted}, planted_entries{0x80151A70};
    static std::vector<Words> at_rest;
    static std::vector<MemoryRange> watched;
    static std::set<u32> foreign;
    const auto sleep = [](u8*, zarn_context* cpu) {
        at_rest.clear();
        for (const MemoryRange range : watched) at_rest.push_back(words_of(range));
        wait_next_frame.run_body(*cpu);
        const std::vector<MemoryRange> live = live_memory();
        for (u32 i = 0; i < at_rest.size(); ++i) {
            const Words now = words_of(watched[i]);
            for (auto [old, word] = std::ranges::mismatch(at_rest[i], now); word != now.end();
                 std::tie(old, word) = std::mismatch(old + 1, at_rest[i].end(), word + 1))
                for (u32 byte = 0; byte < 4; ++byte) {
                    const u32 address = watched[i].start + 4 * u32(word - now.begin()) + byte;
                    if ((*old ^ *word) << 8 * byte >> 24 && !contains(live, address)) foreign.insert(address);
                }
        }
    };
    play_enhanced([&] {
        create_driver();
        for (const auto& [mode, track] :
             {std::pair(RaceMode::Obstacles, obstacle_track), {RaceMode::Tricks, first_trick_track}, {RaceMode::Single, 0}}) {
            selected_track = track;
            start(mode);
            drive_to(60);
            const Ptr<void> note_buffer = *(*(*player_inputs[0].save_profile)->note)->buffer;
            const Ptr<void> voices = playing_voices->first.as<void>();
            planted_data = note_buffer, planted_entries = voices;  // as a battle before could have left them
            watched = race_memory();
            EXPECT_GE(watched.size(), 5u);
            EXPECT_FALSE(contains(watched, note_buffer.address) || contains(watched, voices.address));

            rewind_to(50);
            wait_next_frame.instead = sleep;
            press(pad_b | pad_left);
            wait_next_frame.instead = nullptr;
            is_held = false;
            pass(0.1f);
            leave();
        }
        EXPECT_THAT(foreign, IsEmpty());
    });
}

using History = System;

TEST_F(History, KeepsTheRecordsThatFitAndPutsBackAllButSparedBytes)
{
    const MemoryRange ranges[] = {{free_memory, free_memory + 200}, {free_memory + 400, free_memory + 412}};
    const MemoryRange all{free_memory, free_memory + 500};
    const Ptr<u8> bytes(free_memory);
    constexpr std::size_t most_bytes = 1500;
    MemoryHistory history(ranges, most_bytes);
    std::vector<Words> records;
    for (u32 round = 1; round <= 12; ++round) {
        for (const auto [start, end] : ranges)
            for (u32 address = start; address < end; address += 3 + 3 * (round % 4)) *Ptr<u8>(address) = round;
        history.record();
        records.push_back(words_of(all));
        EXPECT_LE(history.bytes(), most_bytes);
    }
    ASSERT_THAT(history.records(), testing::AllOf(testing::Gt(3u), testing::Lt(12u))) << "it has gone round its room";

    history.drop_oldest();
    for (; history.records() > 1; records.pop_back()) {
        bytes[199] = 9;
        history.restore();
        EXPECT_EQ(words_of(all), records.back());
        history.drop_newest();
    }
    history.spare({free_memory + 5, free_memory + 7});
    for (const s32 i : {4, 5, 6, 7, 200}) bytes[i] = 9;
    history.restore();
    EXPECT_EQ(Ptr<u32>(free_memory)[1], (records.back()[1] & 0xFF0000FF) | 0x00090900);
    EXPECT_EQ(bytes[200], 9);
}
