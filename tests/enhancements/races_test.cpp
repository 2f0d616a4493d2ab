/*
 * Drives races, takes them back with the rewind and drives on, to show that what follows matches a
 * race that was never rewound. Time is told in race ticks, 60 to the second; drive_to and
 * rewind_to go to a given tick, and is_held is the rewind's button, which has to be let go before
 * the race runs on. The checks take in car memory, sounds, ghosts, the pause and the limits of
 * going back. One test finds out which memory other threads write, and the last works on
 * MemoryHistory alone, with small ranges and no race.
 */
#include "enhancements/memory_history.h"
#include "enhancements/race_memory.h"
#include "enhancements/rewind.h"
#include "game/battle/spawners.h"
#include "game/core/clock.h"
#include "game/core/data/overlays.h"
#include "game/core/frame.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/menus/pause_box.h"
#include "game/race/course/object_sounds.h"
#include "game/race/course/objects.h"
#include "game/saves/ghost_files.h"
#include "game/saves/paks/notes.h"
#include "game/saves/profiles/profile_files.h"
#include "game/sound/effects.h"
#include "game/sound/groups.h"
#include "game/vehicle/car_sounds.h"
#include "game/vehicle/player.h"
#include "game/vehicle/simulation.h"
#include "settings/settings.h"
#include "tests/enhancements/enhanced_races.h"

#include <gmock/gmock.h>

#include <cmath>
#include <set>

using namespace game;
using namespace dravik;
using testing::IsEmpty;

namespace {

using Races = EnhancedRaces;
using Words = std::vector<u32>;

// What a battle plants.
constexpr Global<Ptr<void>> planted_data{0x80150E68 + 4 * kind_planted}, planted_entries{0x80151A70};

// Copies the words, so that they can be compared after the game has run on. Both ends must lie on
// word boundaries, and the end is exclusive.
Words words_of(MemoryRange range) { return {&*Ptr<u32>(range.start), &*Ptr<u32>(range.end)}; }

bool contains(const std::vector<MemoryRange>& ranges, u32 address)
{
    return std::ranges::any_of(ranges, [=](MemoryRange range) { return address >= range.start && address < range.end; });
}

}

TEST_F(Races, AfterARewindTheSameInputsDriveTheSameRace)
{
    const auto race_state = [] {
        const u32 first = address_of(cars).address;
        return std::pair(words_of({first, first + u32(most_cars * sizeof(CarRecord))}), game_clock_remaining());
    };
    // The last words of what only a battle has.
    const auto in_battles = [] {
        // A range that stops too early would miss the last word first. A block at 0x1000 with 0x40
        // bytes gives the word at 0x103C.
        std::vector<Ptr<u32>> words{Ptr<u32>(mode_overlay_end.address - 4)};
        for (const Ptr<void> block : {Ptr<void>(planted_data), Ptr<void>(planted_entries), battle::pickup_spawn_entries()})
            words.emplace_back(block.address + heap_block_size(block) - 4);
        return words;
    };
    play_enhanced([&] {
        for (const auto& [mode, track] : {std::pair(RaceMode::Single, 0), {RaceMode::Battle, first_battle_track}}) {
            selected_track = track;
            start(mode);
            ASSERT_EQ(car_count, mode == RaceMode::Single ? most_cars : 1);
            const Ptr<SceneObject> humming = scene_objects->active.as<SceneObject>();
            humming->type().loop_sound = 2;
            humming->sound_state = ObjectSound::Release;
            update_object_sound(*humming);  // as only the cartridge's objects do by themselves
            const s32 first_hum = humming->sound;
            drive_to(400);
            const auto first_run = race_state();

            cars[0].wrecked = 1;
            const auto words = mode == RaceMode::Battle ? in_battles() : std::vector<Ptr<u32>>();
            // The 77s are written after tick 400 and before the rewind to 200, so one that
            // survives shows memory that was not put back.
            for (const Ptr<u32> word : words) *word = 77;
            drive_to(460);
            // The wreck costs one reset on the way to tick 460; after the rewind the count has to
            // be 0 again.
            ASSERT_EQ(player_inputs[0].resets, 1);
            const s32 wings = cars[0].wing_sound = start_sound(wing_motor_sound, 0, 2, 2);
            // The wing sound began long after tick 200, so going back there must silence it.
            rewind_to(200);
            EXPECT_FALSE(sound_is_active(wings));
            // Tick 200 is 200 / 60 = 3.33 seconds into the race.
            EXPECT_NEAR(race_clock, 200.0 / 60, 0.04);
            EXPECT_FALSE(car_sounds_started[0]);
            for (const Ptr<u32> word : words) EXPECT_NE(*word, 77u);
            is_held = false;
            drive_to(400);

            // Tick 400 is reached a second time, now from 200, and the records of the cars must
            // match the first run bit for bit.
            EXPECT_EQ(race_state(), first_run);
            EXPECT_EQ(player_inputs[0].resets, 0);
            EXPECT_TRUE(sound_is_active(car_sounds[0].engine[0].handle));
            update_object_sound(*humming);
            // The old handle must not come back with the old memory: the object has to have
            // started a new sound.
            EXPECT_TRUE(humming->sound != first_hum && humming->sound != no_sound);
            EXPECT_NE(sound_group_song, no_song);
            leave();
        }
    });
}

TEST_F(Races, AGhostRecordedAcrossARewindIsSavedAndDrivesToTheSamePlace)
{
    play_enhanced([&] {
        create_driver();
        start(RaceMode::Ghost);
        drive_to(200, 1);
        // What was steered from tick 60 to 200 must vanish from the recording, or the ghost would
        // follow a turn that was taken back.
        rewind_to(60);
        is_held = false;
        drive_to(240, -0.3f);
        const Vec3 place = cars[0].world_position;
        // The recording runs ten ticks past the place compared, so the ghost is not judged at its
        // very end.
        drive_to(250);
        ASSERT_TRUE(finish_and_save());

        car_ghosts[1] = open_ghosts->first.as<Ptr<GhostRecord>>();
        start(RaceMode::Ghost);
        ASSERT_EQ(car_count, 2);
        drive_to(150);
        // This time the ghost is rewound during its own playback. It still has to stand at the
        // noted place at tick 240, with no distance allowed.
        rewind_to(100);
        is_held = false;
        drive_to(240);
        EXPECT_EQ(vec3_length(cars[1].world_position - place), 0);
    });
}

TEST_F(Races, ARewindEndsAtTheStartInAPauseWithItsOptionAndAtTheFinish)
{
    play_enhanced([&] {
        setting(Setting::ComputerCars) = 0;
        start(RaceMode::Single);
        const s32 first_tick = race_ticks;
        const f32 whole_time = game_clock_remaining();
        drive_to(60);
        is_held = true;
        // Two seconds are 120 ticks, more than the 60 driven, so the rewind runs into the start
        // and has to stop there.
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
        // A paused race moves in neither direction, though the rewind was under way when the menu
        // opened.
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

        // With the option off the button is still held, yet the race runs forwards, 30 ticks in
        // half a second. Switched on again, the rewind finds nothing older to go back to, so the
        // race stands still.
        rewind_enabled = false;
        pass(0.1f);
        EXPECT_EQ(ticks_in(0.5f), 30);
        EXPECT_TRUE(race_sounds_enabled && car_sounds_started[0]);
        rewind_enabled = true;
        pass(0.1f);
        EXPECT_EQ(ticks_in(0.5f), 0) << "what was before is forgotten";
        is_held = false;

        drive_to(300);
        // Once the player has finished, the held button has no effect: 0.3 seconds bring 18 ticks
        // forwards.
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
        // The clock is pushed on instead of driving a whole minute. Counted from the start, 60
        // ticks, the push and 12 more make longest_rewind + 42, so the limit falls at tick 42,
        // within the second that was driven before the push. The car's last_tick moves along, so
        // that no gap opens between the two.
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
    // Static, because the replacement for wait_next_frame captures nothing.
    static std::vector<Words> at_rest;
    static std::vector<MemoryRange> watched;
    static std::set<u32> foreign;
    const auto sleep = [](u8*, zarn_context* cpu) {
        at_rest.clear();
        for (const MemoryRange range : watched) at_rest.push_back(words_of(range));
        // The real wait runs here, between the copy and the comparison, so a difference was
        // written while the race's own thread waited.
        wait_next_frame.run_body(*cpu);
        const std::vector<MemoryRange> live = live_memory();
        for (u32 i = 0; i < at_rest.size(); ++i) {
            const Words now = words_of(watched[i]);
            // Each turn goes on one word past the last difference, until the end of the range.
            for (auto [old, word] = std::ranges::mismatch(at_rest[i], now); word != now.end();
                 std::tie(old, word) = std::mismatch(old + 1, at_rest[i].end(), word + 1))
                for (u32 byte = 0; byte < 4; ++byte) {
                    const u32 address = watched[i].start + 4 * u32(word - now.begin()) + byte;
                    // Byte 0 is the highest of its word: a difference of 0x00120000 leaves 0x12
                    // for byte 1 and zero for the others. The set gathers addresses over all four
                    // races and is checked once at the end.
                    if ((*old ^ *word) << 8 * byte >> 24 && !contains(live, address)) foreign.insert(address);
                }
        }
    };
    play_enhanced([&] {
        create_driver();
        for (const auto& [mode, track] : {std::pair(RaceMode::Obstacles, obstacle_track),
                                          {RaceMode::Tricks, first_trick_track},
                                          {RaceMode::Battle, first_battle_track},
                                          {RaceMode::Single, 0}}) {
            selected_track = track;
            start(mode);
            drive_to(60);
            // The note buffer and the playing voices are not the race's to put back. Where no
            // battle runs, the planted pointers are aimed at them, and race_memory must not
            // follow.
            const Ptr<void> note_buffer = *(*(*player_inputs[0].save_profile)->note)->buffer;
            const Ptr<void> voices = playing_voices->first.as<void>();
            if (mode != RaceMode::Battle) planted_data = note_buffer, planted_entries = voices;  // as a battle could leave them
            watched = race_memory();
            EXPECT_GE(watched.size(), 5u);
            EXPECT_FALSE(contains(watched, note_buffer.address) || contains(watched, voices.address));

            rewind_to(50);
            // Put in for the length of one press, while the rewind is under way, and taken out
            // before the race goes on.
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
    // Too little for twelve rounds over 212 bytes, so that old records have to make way for new
    // ones.
    constexpr std::size_t most_bytes = 1500;
    MemoryHistory history(ranges, most_bytes);
    std::vector<Words> records;
    // The step between written bytes is 6, 9, 12, then 3, and so on again, so that dense and
    // sparse changes are both recorded.
    for (u32 round = 1; round <= 12; ++round) {
        for (const auto [start, end] : ranges)
            for (u32 address = start; address < end; address += 3 + 3 * (round % 4)) *Ptr<u8>(address) = round;
        history.record();
        records.push_back(words_of(all));
        EXPECT_LE(history.bytes(), most_bytes);
    }
    ASSERT_THAT(history.records(), testing::AllOf(testing::Gt(3u), testing::Lt(12u))) << "it has gone round its room";

    // The vector still holds the rounds that were dropped, but both are read from the newest end
    // and so stay in step.
    history.drop_oldest();
    for (; history.records() > 1; records.pop_back()) {
        // Spoils the last byte of the first range, so that restore has something to undo at its
        // edge.
        bytes[199] = 9;
        history.restore();
        EXPECT_EQ(words_of(all), records.back());
        history.drop_newest();
    }
    // The end is exclusive: bytes 5 and 6 keep their 9, while 4 and 7 return to the record, which
    // is what the mask 0xFF0000FF lets through. Byte 200 lies just past the first range and stays
    // as written.
    history.spare({free_memory + 5, free_memory + 7});
    for (const s32 i : {4, 5, 6, 7, 200}) bytes[i] = 9;
    history.restore();
    EXPECT_EQ(Ptr<u32>(free_memory)[1], (records.back()[1] & 0xFF0000FF) | 0x00090900);
    EXPECT_EQ(bytes[200], 9);
}
