// The screens on which a race, a series and the extras are chosen, and the records.
#include "game/core/data/heap.h"
#include "game/core/extras.h"
#include "game/frontend/codes.h"
#include "game/frontend/modes.h"
#include "game/frontend/race_options/outlines.h"
#include "game/frontend/records/state.h"
#include "game/frontend/series/state.h"
#include "game/race/start.h"
#include "game/saves/awards.h"
#include "game/saves/codes.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/profiles/profile_choices.h"
#include "game/saves/profiles/profile_files.h"
#include "game/saves/profiles/profile_settings.h"
#include "game/saves/records.h"
#include "game/scene/models.h"
#include "game/text/font.h"
#include "game/text/names.h"
#include "tests/game/game.h"
#include "tests/game/played.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <ranges>
#include <regex>
#include <set>

using namespace game;
using namespace game::frontend;

namespace {

// The tests walk to a screen, press buttons as a player would, and compare the game's variables or
// the words on the screen with what they expect.
struct Choices : Played {
    // The screen of modes suggests the one that the profile had last.
    void choose_mode(RaceMode mode)
    {
        // The mode is written into the first guest's profile before the screen of modes opens, so
        // the cursor already stands on it and one press accepts it.
        ASSERT_TRUE(walk_to(state_profiles));
        set_profile_class(address_of(guest_profiles), u8(mode));
        ASSERT_TRUE(walk_to(state_race_kinds));
        press(pad_a);
        ASSERT_TRUE(race_mode == mode);
    }

    void open_from_main_menu(s32 rows_down)
    {
        ASSERT_TRUE(walk_to(state_main_menu));
        for (s32 i = 0; i < rows_down; ++i) press(pad_down);
        press(pad_a);
    }

    // Gives up after as many presses as there are rows, so an option that isn't listed fails the
    // assertion and doesn't loop for ever.
    void go_to(race_options::Option option)
    {
        for (s32 i = 0; i < race_options::listed_count && race_options::chosen_option() != option; ++i) press(pad_down);
        ASSERT_EQ(race_options::chosen_option(), option);
    }
};

}

// The words on the screen are joined with bars, so a pattern that begins and ends with one matches
// whole texts: "|Laps|4|" doesn't match 40 laps. On failure the message shows both strings.
#define EXPECT_SHOWN(words) EXPECT_PRED_FORMAT2(testing::IsSubstring, words, words_on_screen())

// Entries beyond listed_count don't belong to the present list, so they are left out of the
// comparison.
static std::vector<s32> listed_options()
{
    return {race_options::listed.begin(), race_options::listed.begin() + race_options::listed_count};
}

TEST_F(Choices, ARaceIsDrivenAsItWasChosenAndTheProfileRemembersIt)
{
    using namespace race_options;
    play([&] {
        all_tracks_open = 0;
        ASSERT_TRUE(walk_to(state_race_kinds));
        const auto before = things_in_use();
        press(pad_up);
        EXPECT_EQ(modes::selected, s32(RaceMode::Tricks)) << "the obstacles are not earned yet";
        press_each({pad_down, pad_a, pad_left});
        EXPECT_EQ(selected_track, 3) << "the last two circuits are not earned yet";
        // Changes the two rows below the track and goes back. The race further down expects them
        // as 8 laps and variant 1.
        press_each({pad_down, pad_left, pad_left, pad_left, pad_down, pad_right, pad_b});
        ASSERT_EQ(state_flags, state_race_kinds);
        EXPECT_EQ(things_in_use(), before);

        // The track is altered behind the profile's back. The race is still driven on track 3, so
        // the screen must have taken it from the profile when it opened again.
        selected_track = 0;
        store_save_setting(address_of(guest_profiles), Setting::Fog, 100);
        press(pad_a);
        go_to(DriverLevel);
        press(pad_right);
        go_to(ComputerCars);
        press(pad_left);
        ASSERT_TRUE(walk_to(state_race_load) && reach(state_countdown, 2));
        EXPECT_EQ(selected_track, 3);
        EXPECT_EQ(race_laps, 8);
        EXPECT_EQ(track_variant, 1);
        EXPECT_EQ(car_count, 5);
        EXPECT_GT(gravity, 40) << "chosen one step above the usual";
        EXPECT_EQ(fog_level, 0) << "no fog is as thick as the profile said";
    });
}

// The console's own repair leaves such a section behind, with a right checksum.
TEST_F(Choices, AProfileThatHoldsOnlyZerosMakesARaceThatCanBeWon)
{
    play([&] {
        ASSERT_TRUE(walk_to(state_race_kinds));
        // Zeros every setting from general_settings on. For laps, points, minutes and wrecks zero
        // can't serve as a limit, so the screen must put the default in its place.
        for (u8 number = general_settings; number < setting_count; ++number)
            store_save_setting(address_of(guest_profiles), Setting(number), 0);
        press(pad_a);
        ASSERT_EQ(state_flags, state_race_options);
        for (const Setting limit : {Setting::Laps, Setting::TrickScore, Setting::TrickMinutes, Setting::TrickWrecks,
                                    Setting::BattlePoints, Setting::BattleMinutes})
            EXPECT_EQ(setting(limit), default_setting_value(limit)) << s32(limit);
    });
}

TEST_F(Choices, AllWhoTakePartKeepTheOptionsAndAGapAmongTheControllersLowersTheirNumber)
{
    play([&] {
        ASSERT_TRUE(walk_to(state_main_menu));
        connect(3);
        press_each({pad_left, pad_a});
        press(pad_a, 1);
        ASSERT_TRUE(walk_to(state_race_options));
        // Sets 4 laps and accepts. The second player didn't touch the option, yet his profile must
        // hold it too.
        press_each({pad_down, pad_right, pad_a});
        EXPECT_EQ(read_save_setting(player_inputs[1].save_profile, Setting::Laps), 4);

        front_end_aborted = 1;
        ASSERT_TRUE(reach(state_start_screen, 1) && walk_to(state_main_menu));
        // The second controller goes while the third stays. Players are counted up to the first
        // gap, so of three only one is left.
        host.connected[1] = {};
        host.inputs[1].reset();
        pass(1);
        EXPECT_TRUE(state_flags == state_main_menu && player_count == 1);
    });
}

TEST_F(Choices, TheOptionsFollowTheGoalAndASearchWithoutATrackEnds)
{
    using namespace race_options;
    play([&] {
        choose_mode(RaceMode::Tricks);
        EXPECT_EQ(selected_track, first_trick_track);
        go_to(GoalOfTricks);
        // Each press changes the goal, and with it the fourth row, where the limit for that goal
        // stands. The fourth round expects the minutes again, which shows that the goals go round.
        for (const race_options::Option limit : {TrickMinutes, TrickScore, TrickWrecks, TrickMinutes}) {
            EXPECT_EQ(listed_options(),
                      std::vector<s32>({Track, GoalOfTricks, TrickVariant, limit, Direction, Wind, DriverLevel}));
            press(pad_right);
        }
        // Even the track that is selected may no longer be chosen. The search must end and leave
        // the selection as it was.
        enabled_tracks[first_trick_track] = 0;
        press_each({pad_up, pad_right});
        EXPECT_EQ(selected_track, first_trick_track);
    });
}

// Follows the model's list as the microcode does. Every edge must be run once in each direction, or the surface has a hole.
static f32 volume_of_closed_model(s32 number)
{
    // Stands for the vertex memory of the graphics processor: a load fills some of its places, and
    // the triangles name their corners by place.
    std::array<Ptr<Vertex>, gfx::vertex_places> loaded;
    std::map<std::pair<u32, u32>, s32> edges;
    f32 volume = 0;
    const Ptr<ObjectHeader> model = model_header(find_model(race_options::track_model_names[number]));
    for (Ptr<GraphicsCommand> command = model->slots[0].commands; command->high >> 24 != gfx::EndList; ++command) {
        // A load holds its number of vertices and the place after the last one, stored doubled.
        // 0x01020040 loads 32 vertices and ends at 32, so they go to places 0 to 31.
        const u32 opcode = command->high >> 24, count = command->high >> 12 & 0xFF, end = command->high >> 1 & 0x7F;
        for (u32 i = 0; opcode == gfx::LoadVertices && i < count; ++i) loaded[end - count + i] = Ptr<Vertex>(command->low) + i;
        if (opcode != gfx::TwoTriangles) continue;
        for (const u32 word : {command->high, command->low}) {
            // Each corner is a doubled place in a byte of its own, read by shifting 17, 9 and 1
            // bits: 0x000204 names places 0, 1 and 2. The i % 3 makes corner 3 the first one
            // again, which closes the ring of edges.
            const auto corner = [&](s32 i) { return loaded[word >> (17 - 8 * (i % 3)) & 0x7F]; };
            const auto place = [&](s32 i) {
                return Vec3{f32(corner(i)->x), f32(corner(i)->y), f32(corner(i)->z)} * (1 / 16.0f);
            };
            // An edge is known by the addresses of its ends, in the direction in which it is run.
            // Two triangles that meet run their common edge in opposite directions.
            for (s32 i = 0; i < 3; ++i) edges[{corner(i).address, corner(i + 1).address}] += 1;
            // Adds the volume of the pyramid between the triangle and the origin, with a sign that
            // depends on the way the triangle is wound. Over a closed surface the parts outside
            // cancel and the enclosed volume remains; turned inside out, the same surface gives
            // its negative.
            volume += dot(place(0), cross(place(2), place(1))) / 6;
        }
    }
    for (const auto& [edge, count] : edges) EXPECT_TRUE(count == 1 && edges.contains({edge.second, edge.first}));
    return volume;
}

TEST_F(Choices, ATubeIsClosedAsLongAsItsTrackAndTurnedInsideOutForTheMirror)
{
    using namespace race_options;
    play([&] {
        choose_mode(RaceMode::Single);
        // The volume divided by the area of the cross section is the length of the tube, which
        // must come within 150 of the track's 3500.
        constexpr f32 cross_section = 200 * 100, length_of_bowl = 3500;
        const f32 volume = volume_of_closed_model(0);
        EXPECT_NEAR(volume / cross_section, length_of_bowl, 150);
        EXPECT_EQ(volume_of_closed_model(large_tube), volume);
        go_to(Direction);
        press(pad_right);
        EXPECT_NEAR(volume_of_closed_model(large_tube) / volume, -1, 0.01);
    });
}

TEST_F(Choices, TheHighlightRunsAlongTheTubeTheWayThatTheRaceGoes)
{
    using namespace race_options;
    play([&] {
        choose_mode(RaceMode::Single);
        // Each section of the tube has four corners, so the first corner of each is enough to find
        // the brightest section.
        const Ptr<Vertex> corners = model_header(find_model(track_model_names[0]))->slots[0]._0c.as<Vertex>();
        const auto brightest = [=] {
            return std::ranges::max(std::views::iota(0, s32(tube_sections)), {},
                                    [=](s32 section) { return u32(corners[4 * section].colour); });
        };
        // The remainder brings the difference to the shorter way round the ring: from the last
        // section to section 2 it is 3 forwards, not a long way back. This holds while the
        // highlight covers less than half the tube in the time that passes.
        const auto way_in_half_a_second = [&] {
            const s32 from = brightest();
            pass(0.5f);
            return std::remainder(brightest() - from, s32(tube_sections));
        };
        go_to(Backwards);
        EXPECT_GT(way_in_half_a_second(), 2);
        press(pad_right);
        EXPECT_LT(way_in_half_a_second(), -2);
    });
}

TEST_F(Choices, ASmallConsoleShowsItsLargestCircuitButDoesNotStartOnIt)
{
    play([&] {
        choose_mode(RaceMode::Single);
        // Without the expansion memory, one step back from the first track lands on a circuit for
        // which the list has no row but the track itself. Accepting it changes nothing; one step
        // further back is track 4, which does start.
        expansion_memory_flag = 0;
        press_each({pad_left, pad_down, pad_a});
        EXPECT_EQ(state_flags, state_race_options);
        EXPECT_EQ(listed_options(), std::vector<s32>({race_options::Track}));
        press_each({pad_left, pad_a});
        EXPECT_TRUE(state_flags == state_car_setup && selected_track == 4);
    });
}

TEST_F(Choices, RecordsAreThoseOfOneProfileOrTheSumOfAll)
{
    play([&] {
        ASSERT_TRUE(walk_to(state_main_menu));
        // Enters a result by hand. The same course is courses[circuits] in the profile's table and
        // number track_count for the seal, and the record is sealed only once its fields are
        // filled. The coins are bits: the three set in 07 are shown as 3 gold coins and the two in
        // 03 as 2 silver ones.
        const auto drive = [](ProfileReference profile, s32 laps, f32 seconds) {
            constexpr s32 bowl_backwards = track_count;
            CourseRecord& record = records_of(profile)->courses[circuits];
            record.laps = laps, record.seconds = seconds, record.times[best_laps][0] = seconds / f32(laps);
            record.distance = 100, record.coins = 0x0703;
            seal_record(profile, bowl_backwards);
            merge_save_best_times(profile);
        };
        drive(address_of(guest_profiles), 1, 6125.25f);
        const ProfileReference ada = create_profile(0, put(first_text, "ADA"));
        drive(ada, 4, 122);
        pak_file_release(ada);
        setting(Setting::Kilometres) = 1;
        select_font_locked(2);  // a font stays once it is loaded
        const auto before = things_in_use();

        open_from_main_menu(1);
        press_each({pad_a, pad_right});
        // The times add up to 6247.25 seconds, which is 104:07.250, and the minutes are shown by
        // their last two digits. Both distances of 100 give 33.3 kilometres together, while ADA's
        // alone gives 16.6: the rest is cut off, not rounded.
        EXPECT_SHOWN(
            "|Totals|Records of|Bowl backwards|Page|Overview|Time driven|04:07.250|Kilometres|33.3|Laps|5|Average lap|");
        press_each({pad_down, pad_right});
        EXPECT_SHOWN("|Best laps|00:30.500|02:05.250|-|");
        press_each({pad_left, pad_up, pad_left, pad_left});
        EXPECT_SHOWN("|Records of|Master Series|") << "everybody together has no totals";

        press_each({pad_b, pad_up, pad_a, pad_right});
        EXPECT_SHOWN("|ADA|Records of|Totals|Page|Overview|Kilometres|16.6|");
        all_cars_open = all_parts_open = 1;
        press_each({pad_down, pad_right});
        EXPECT_THAT(words_on_screen(),
                    testing::AllOf(testing::HasSubstr("|Woods at dusk|"), testing::Not(testing::HasSubstr("|Arena 5|"))));
        press(pad_right);
        EXPECT_SHOWN('|' + get(car_names[12]) + '|');
        press(pad_right);
        EXPECT_SHOWN("|Engines|Transmissions|");
        press_each({pad_up, pad_right, pad_right});
        EXPECT_SHOWN("|Laps|4|Silver coins|2|Average lap|00:30.500|Gold coins|3|");

        press_each({pad_b, pad_right, pad_a});
        EXPECT_SHOWN("|Yes|No|");
        EXPECT_EQ(get(records::erased_name), "ADA");
        // The cursor starts on "No", so a plain press must leave ADA's 4 laps alone. The second
        // time, a step to the left chooses "Yes" first.
        press(pad_a);
        ASSERT_TRUE(load_profile(ada));
        EXPECT_EQ(records_of(ada)->courses[circuits].laps, 4) << "the first answer is no";
        press_each({pad_a, pad_left, pad_a});
        EXPECT_EQ(records_of(ada)->courses[circuits].laps, 0);
        press_each({pad_b, pad_b});
        // Gives back the profile loaded above to read its records; without this the comparison of
        // things in use would count it.
        pak_file_release(ada);
        ASSERT_EQ(state_flags, state_main_menu);
        EXPECT_EQ(things_in_use(), before);
    });
}

TEST_F(Choices, AModCanLetThePlayerEraseTheRecordsOfAllGuests)
{
    play([&] {
        ASSERT_TRUE(walk_to(state_main_menu));
        // Returns a reference into the record itself, so the same lambda can set the laps and read
        // them after the erasing. Guests 0 and 3 show that it reaches more than the first one.
        const auto laps_of = [](s32 guest) -> Small<u16>& {
            return records_of(address_of(guest_profiles) + guest)->courses[0].laps;
        };
        laps_of(0) = 5, laps_of(3) = 2;
        open_from_main_menu(1);
        ASSERT_EQ(records::source_cursor, records::Everybody);
        records::erasing = 1;
        press(pad_a);
        EXPECT_SHOWN("|Records|Erase all records of guests?|Yes|No|");
        press_each({pad_left, pad_a});
        EXPECT_SHOWN("|Records|The records of guests are erased.|");
        EXPECT_TRUE(laps_of(0) == 0 && laps_of(3) == 0);

        press_each({pad_a, pad_up, pad_down, pad_a});
        EXPECT_SHOWN("|Totals|Records of|Bowl|Page|Overview|");
        EXPECT_SHOWN("|Laps|0|");
    });
}

TEST_F(Choices, EachNumberOfARecordStandsBesideItsName)
{
    using namespace records;
    // The values beside each other differ, so two numbers shown in each other's place would break
    // the expected words.
    const std::pair<s32, const char*> expected[] = {
        {FirstBattle + 1, "|Battles|3|Won|2|Cars wrecked|7|"},
        {Obstacles, "|Best time|00:41.500|Time driven|01:30.000|Attempts|5|Got through|4|"},
        {FirstSeries + 1, "|Completed|9|First places|1|Second places|2|Third places|3|"},
        {FirstTricks + 1, "|Best combo|50|Best minute|60|All points|700|Minutes|8|"},
    };
    play([&] {
        ASSERT_TRUE(walk_to(state_main_menu));
        const ProfileReference ada = create_profile(0, put(first_text, "ADA"));
        open_from_main_menu(1);
        press_each({pad_up, pad_a});
        ProfileRecords& own = *records_of(ada);
        own.battles[1].battles = 3, own.battles[1].wins = 2, own.battles[1].kills = 7;
        TrickRecord& tricks = own.tricks[1];
        tricks.best_combo = 50, tricks.best_score_per_minute = 60, tricks.score = 700, tricks.minutes = 8;
        // Counts up from 11 through the kinds of tricks. The screen shows them in two columns,
        // which is why 11 is followed by 16 and 12 by 17.
        std::iota(std::begin(tricks.tricks), std::end(tricks.tricks), 11);
        own.obstacles.best_time = 41.5f, own.obstacles.seconds = 90, own.obstacles.races = 5, own.obstacles.finishes = 4;
        own.series_results[1].completed = 9;
        for (s32 place = 0; place < podium_places; ++place) own.series_results[1].podiums[place] = place + 1;

        for (const auto& [wanted, words] : expected) {
            // Opens the wanted subject and puts the present one just before it, so a single press
            // to the right brings it up whatever else is offered.
            offered_subjects[wanted] = 1;
            subject = wanted - 1;
            press(pad_right);
            EXPECT_SHOWN(words);
        }
        press_each({pad_down, pad_right});
        EXPECT_SHOWN("|Kinds of tricks|Back flips|11|Twists|16|Front flips|12|Two wheels|17|Left rolls|13|");
    });
}

TEST_F(Choices, TheListOfProfilesScrollsAndLosesAProfileThatGoes)
{
    play([&] {
        ASSERT_TRUE(walk_to(state_main_menu));
        // Ten profiles are more than the list shows at once. Up from the top goes round to J, and
        // eight more steps reach B.
        for (char name = 'A'; name <= 'J'; ++name) pak_file_release(create_profile(0, put(first_text, {name})));
        const auto chosen_name = [] { return get(address_of((*ProfileReference(records::source))->name)); };
        open_from_main_menu(1);
        press(pad_up);
        EXPECT_EQ(chosen_name(), "J");
        for (s32 i = 0; i < 8; ++i) press(pad_up);
        EXPECT_EQ(chosen_name(), "B");
        EXPECT_SHOWN("|B|Erase|C|D|");

        // Moves to "Yes" and then deletes the profile before the answer is given. The press must
        // erase nothing: the question closes, no source is left and the cursor falls back to the
        // port.
        press_each({pad_right, pad_a, pad_left});
        delete_profile(records::source);
        press(pad_a);
        EXPECT_TRUE(!records::source && !records::asking && !records::erased && records::source_cursor == records::Port);
    });
}

// Records races in which the first two cars swap places and the others finish in their order. Car
// 0, the player, thus comes second each time, which brings him 6 points a race.
static void finish_series_races(s32 races)
{
    for (s32 race = 0; race < races; ++race) {
        const Local<u8> places(series_drivers);
        for (s32 car = 0; car < series_drivers; ++car) places[car] = car < 2 ? 1 - car : car;
        rebuild_series();
        record_series_race(places, 100);
    }
}

TEST_F(Choices, ASeriesIsBegunGivenUpOnlyOnRequestAndEndsWithATrophy)
{
    play([&] {
        ASSERT_TRUE(walk_to(state_race_kinds));
        select_font_locked(5);  // a font stays once it is loaded
        const auto before = things_in_use();
        store_save_setting(address_of(guest_profiles), Setting::FinalWrecks, 1);  // the rule of his single races is another
        press_each({pad_down, pad_down, pad_down, pad_a, pad_right});
        EXPECT_SHOWN("|Series|New series|Club|Enter a code|Club Series|10 races|");
        press_each({pad_a, pad_right, pad_up});
        ASSERT_EQ(state_flags, state_race_options);
        // The checksum is cleared by hand so that a new one can only come from the change that
        // follows.
        current_series()->checksum = 0;
        press(pad_right);
        EXPECT_NE(current_series()->checksum, 0u) << "a series that changes is sealed again";
        EXPECT_EQ(selected_track, 0) << "the series chooses its tracks";
        EXPECT_TRUE(current_series()->final_wrecks);

        // Nine second places give 9 * 6 = 54 points, and the tenth race below makes it 60.
        finish_series_races(9);
        press(pad_b);
        EXPECT_SHOWN("|Club Series in progress|9 races driven|1 race to go|You are in 2nd place|54 Points|");
        press_each({pad_down, pad_right});
        EXPECT_SHOWN("|Standings|Race 1|");
        EXPECT_SHOWN("|10 Points|3 Points|");
        // Asks to give up the series and then backs out of it; the nine races must still be there.
        press_each({pad_down, pad_a, pad_a, pad_a, pad_left, pad_b});
        EXPECT_TRUE(state_flags == state_series && current_series()->races_run == 9);

        press(pad_b);
        finish_series_races(1);
        press(pad_a);
        EXPECT_EQ(words_on_screen(), "|Series|Club Series completed|You finished in 2nd place|60 Points|");
        press_each({pad_a, pad_b});
        ASSERT_EQ(state_flags, state_race_kinds);
        EXPECT_EQ(things_in_use(), before);
    });
}

TEST_F(Choices, ASeriesThatTwoBeganGoesOnAloneWithAllWhoTakePart)
{
    // Collects the numbers that stand before "Points", the highest first, so the comparison
    // doesn't depend on where the screen puts them.
    const auto points_in = [](const std::string& words) {
        static const std::regex points(R"((\d+) Points\|)");
        std::multiset<s32, std::greater<>> all;
        for (std::sregex_iterator at(words.begin(), words.end(), points), end; at != end; ++at) all.insert(stoi((*at)[1]));
        return all;
    };
    play([&] {
        ASSERT_TRUE(walk_to(state_main_menu));
        connect(2);
        press(pad_a);
        press(pad_a, 1);
        ASSERT_TRUE(walk_to(state_race_kinds));
        press_each({pad_down, pad_down, pad_a, pad_a, pad_up});
        // Two races with the same order give 2 * 10, 2 * 6, 2 * 5 and 2 * 3 points. Alone, the
        // player later sees the last two drivers as well, with 4 and 0.
        finish_series_races(2);
        press_each({pad_b, pad_down});
        EXPECT_SHOWN("|Totals|");
        EXPECT_THAT(points_in(words_on_screen()), testing::ElementsAre(20, 12, 10, 6));

        for (s32 i = 0; i < 5 && state_flags != state_main_menu; ++i) press(pad_b);
        press(pad_left);
        ASSERT_TRUE(walk_to(state_series));
        press(pad_down);
        EXPECT_THAT(points_in(words_on_screen()), testing::ElementsAre(20, 12, 10, 6, 4, 0));
    });
}

TEST_F(Choices, ACodeIsTypedCorrectedAndBringsBackItsSeries)
{
    play([&] {
        all_tracks_open = 0;
        choose_mode(RaceMode::Series);
        reset_profile_record(2);
        finish_series_races(3);
        // The code is made while the series has three races behind it. The record is then reset,
        // so what appears at the end can have come only from the code.
        make_series_code(first_text);
        const std::string code = get(first_text), keys = get(code_alphabet);
        reset_profile_record(0);

        // Each way begins and ends at the first key.
        const auto type = [&](char character) {
            // The keys lie in rows of twelve. Key 17 is one row down and five to the right, and
            // the way back is the same path in reverse: five left, then one up.
            const std::size_t key = keys.find(character), rows = key / 12, columns = key % 12;
            for (std::size_t i = 0; i < rows + columns; ++i) press(i < rows ? pad_down : pad_right);
            press(pad_a);
            for (std::size_t i = 0; i < rows + columns; ++i) press(i < columns ? pad_left : pad_up);
        };
        press_each({pad_down, pad_a});
        // Types nineteen right characters and a wrong last one, which differs from the right one
        // whatever that is.
        for (const char character : code.substr(0, 19) + (code[19] == 'A' ? 'B' : 'A')) type(character);
        EXPECT_SHOWN("|This code is not right|");
        // From the first key, left and up lead to the key that takes back a character, and right
        // and down return to the first key.
        press_each({pad_left, pad_up, pad_a, pad_right, pad_down});
        const std::size_t last = keys.find(code[19]);
        // The last character is typed without the way back, since the complete code opens the
        // series at once. Three second places make 18 points, and the three races driven and nine
        // to go make twelve.
        for (std::size_t i = 0; i < last / 12 + last % 12; ++i) press(i < last / 12 ? pad_down : pad_right);
        press(pad_a);
        EXPECT_SHOWN("|Expert Series in progress|3 races driven|9 races to go|You are in 2nd place|18 Points|");
        EXPECT_TRUE(open_series[0][2] && open_tracks[0][5] && !open_series[0][3]);
    });
}

TEST_F(Choices, AnExtraChangesOnlyOnceItIsUnlockedAndKeepsItsLevel)
{
    play([&] {
        ASSERT_TRUE(walk_to(state_main_menu));
        codes_entered[extras_code] = 1;
        const auto before = things_in_use();
        // The extra at the end of the list isn't unlocked yet, so the step to the left must not
        // change it. After the press that unlocks it, the same step gives row 26.
        press_each({pad_up, pad_a, pad_up, pad_left});
        EXPECT_LT(backdrop_row, track_count);
        press_each({pad_a, pad_left});
        EXPECT_EQ(backdrop_row, 26);
        press_each({pad_b, pad_a});
        EXPECT_SHOWN("|Colour of the fog|Violet|");
        // Row 26 is the last, so a step to the right goes round to 0.
        press_each({pad_up, pad_right});
        EXPECT_EQ(backdrop_row, 0);
        for (s32 i = 0; i < 7; ++i) press(pad_up);
        press_each({pad_a, pad_left, pad_b});
        EXPECT_EQ(tyre_option, all_terrain_tyres);
        EXPECT_EQ(things_in_use(), before);
    });
}
