// The screen on which the players set up their cars, and the ghosts that it chooses.
#include "game/frontend/car_setup/gauges.h"
#include "game/frontend/car_setup/ghosts.h"
#include "game/frontend/car_setup/options.h"
#include "game/frontend/car_setup/parts.h"
#include "game/race/car_look/handles.h"
#include "game/race/car_look/models.h"
#include "game/saves/awards.h"
#include "game/saves/ghost_files.h"
#include "game/saves/ghosts.h"
#include "game/saves/profiles/profile_cars.h"
#include "game/saves/profiles/profile_choices.h"
#include "game/scene/flat.h"
#include "game/sound/effects.h"
#include "game/text/text.h"
#include "game/vehicle/player.h"
#include "game/vehicle/slots.h"
#include "game/vehicle/stand_in/car_sounds.h"
#include "tests/game/game.h"
#include "tests/game/played.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <sstream>

using namespace game;
using namespace game::frontend::car_setup;
using testing::ElementsAre;

namespace {

// The tests reach the screen with enter(), work it through the pad and then read the game's own
// tables. An ASSERT that fails in one of these helpers leaves the helper and not the test that
// called it.
struct CarSetupScreen : Played {
    const ProfileReference guest = address_of(guest_profiles);

    // Presses down until the cursor stands on the option. The number of presses is bounded by
    // option_count, so an option that isn't offered ends in a failed assertion and not in an
    // endless loop.
    void go_to(Option option, s32 player = 0)
    {
        for (s32 i = 0; i < option_count && chosen_option(player) != option; ++i) press(pad_down, player);
        ASSERT_EQ(chosen_option(player), option);
    }

    void change(Option option, u16 button, s32 player = 0)
    {
        go_to(option, player);
        press(button, player);
    }

    // As with the player's cartridge, where cars and parts are earned. The screen before chooses what fits the mode.
    void enter(RaceMode mode, s32 players)
    {
        // The order matters: the mode and the number of players are set while the race options are
        // on, so that the walk from there to the car setup already goes by them.
        ASSERT_TRUE(walk_to(state_race_options));
        all_cars_open = all_parts_open = 0;
        connect(players);
        race_mode = mode;
        ASSERT_TRUE(walk_to(state_car_setup));
    }
};

}

// Lists the places where a car's model stands, in rising order. A place is a block of car_types
// for each stand, plus the type of the car: car 7 on the second stand is car_types + 7.
static std::vector<s32> shown_places()
{
    std::vector<s32> places;
    for (s32 place = 0; place < car_places; ++place)
        if (car_models[place].body.number) places.push_back(place);
    return places;
}

TEST_F(CarSetupScreen, TheCarIsDrivenAsItWasSetUpAndTheProfileRemembersIt)
{
    play([&] {
        ASSERT_TRUE(walk_to(state_race_options));
        // Taken before the car setup is entered and compared after it is left, so that whatever
        // the screen loads must have been given back by then.
        const auto before = things_in_use();
        enter(RaceMode::Single, 1);
        for (s32 i = 0; i < 3; ++i) press(pad_left);
        EXPECT_EQ(chosen_cars[0], 5) << "the later ones are not earned yet";
        change(Transmission, pad_left);
        // The figure is read after the change of transmission and before that of the engine, so
        // the drop below is due to the engine alone.
        const f32 speed = figures[0][0];
        change(Engine, pad_left);
        EXPECT_LT(figures[0][0], speed);
        EXPECT_EQ(u16(Node(parts[1].node)->model_handle), find_model(put(first_text, "engine2")));
        change(Wings, pad_left);
        change(FirstPaint, pad_right);
        EXPECT_THAT(shown_places(), ElementsAre(5, 2 * car_types + 5));
        // Looks for a drawn swatch in paint 20 with full opacity. The tests for null and for
        // alignment must come before the colour is read, since && stops at the first that fails.
        // The same 20 is expected as the car's first colour in the race.
        EXPECT_TRUE(std::ranges::any_of(flat_elements, [](const FlatElement& swatch) {
            const Ptr<u32> colour = swatch.colour.as<u32>();  // those of panels lie between two words
            return swatch.state == Drawn && colour && colour.address % 4 == 0 && *colour == (paint_colours[20] | 0xFF);
        }));
        // The screen keeps the number of its preview sound at this address. The test starts a
        // sound and puts it there itself, then checks that it plays on while the screen is up and
        // has stopped once the screen is left.
        const s32 preview = *Ptr<s32>(0x803BA1D0) = start_sound(engine_sound, 0, sound_adds, 100);
        pass(0.2f);
        EXPECT_TRUE(sound_is_active(preview)) << "a mod lets the engine be heard";
        press(pad_b);
        ASSERT_EQ(state_flags, state_race_options);
        EXPECT_EQ(things_in_use(), before);
        pass(0.2f);
        EXPECT_FALSE(sound_is_active(preview));

        // The engine in the table is spoiled while the screen is closed. That the race still has
        // engine 1 shows that the choice came back from the profile and wasn't just left over in
        // the table.
        car_engines[1][5] = 0;
        ASSERT_TRUE(walk_to(state_car_setup));
        // The first button accepts the setup and the second tries to go back; the race must be
        // reached all the same.
        press(pad_a);
        press(pad_b);
        ASSERT_TRUE(reach(state_countdown, 2)) << "it is too late to go back";
        EXPECT_THAT((std::array<s32, 5>{cars[0].type, cars[0].transmission, cars[0].engine, car_flight_classes[1][5],
                                        cars[0].colours[0]}),
                    ElementsAre(5, 1, 1, 1, 20));
    });
}

TEST_F(CarSetupScreen, ACarIsAsTallInTheRaceAsOnItsPedestal)
{
    // Divides the stretch along the vertical by the stretch along one horizontal direction, taken
    // over all three axes. Turning the car about the vertical or scaling it evenly doesn't change
    // the result. With right (1, 0, 0), up (0, 1.3, 0) and forward (0, 0, 1) it is 1.3 / 1, and
    // after a quarter turn it is still 1.3.
    const auto height_of = [](Node body) {
        const Mat3& axes = node_get_transform(body)->rotation;
        return std::hypot(axes.right.y, axes.up.y, axes.forward.y) / std::hypot(axes.right.x, axes.up.x, axes.forward.x);
    };
    play([&] {
        // Both measurements expect a factor of 1.3 for this setting, first for the model on the
        // pedestal and then for the player's node in the race.
        car_height = 2;
        enter(RaceMode::Single, 1);
        pass(0.3f);
        EXPECT_NEAR(height_of(car_models[chosen_cars[0]].body), 1.3, 0.01);
        ASSERT_TRUE(walk_to(state_race_load) && reach(state_countdown, 2));
        pass(0.3f);
        EXPECT_NEAR(height_of(Node{s16(players[0].node)}), 1.3, 0.01);
    });
}

TEST_F(CarSetupScreen, AGhostStandsInItsOwnViewWithItsOwnCar)
{
    play([&] {
        // Register v0 carries a routine's result, so each reload reports success without a save
        // file behind it.
        const Instead loading(reload_save_file, [](u8*, zarn_context* cpu) { cpu->r[reg::v0] = 1; });
        ASSERT_TRUE(walk_to(state_race_options));
        const auto before = things_in_use();
        // The record holds a pointer to a pointer to the stream, so two places are laid out: the
        // handle at 0x1000 and the stream itself at 0x2000.
        const Ptr<Ptr<InputStream>> stream{free_memory + 0x1000};
        *stream = Ptr<InputStream>(free_memory + 0x2000);
        (*stream)->car_type = 7, (*stream)->setup.rims = 21 + 4, (*stream)->setup.front_wheel_size = 255;
        // The best ghosts of all tracks lie in one row, best_ghosts_of_course for each, so this is
        // the first one of the selected track. The record is also given that track's number,
        // because ghosts of other tracks aren't offered.
        GhostRecord& ghost = **(Ghost(best_ghosts) + best_ghosts_of_course * selected_track);
        ghost.track = selected_track, ghost.stream = stream, ghost.samples = stream.as<Ptr<u8>>();

        enter(RaceMode::Ghost, 1);
        pass(0.3f);
        EXPECT_THAT(shown_places(), ElementsAre(s32(chosen_cars[0]), car_types + 7));
        // The tables count one row further than the stands: row 1 belongs to the first player and
        // row 2 to the first ghost. The stored rims 21 + 4 = 25 come out as 4, and the stored
        // wheel size 255 as the largest wheel.
        EXPECT_EQ(s8(car_rims[2][7]), 4);
        EXPECT_EQ(front_wheel_sizes[2][7], largest_wheel);
        // With a single ghost to choose from, one step takes it off the first stand. It is then
        // free for the third, where its car appears in the block at 3 * car_types.
        change(FirstGhost, pad_right);
        change(ThirdGhost, pad_left);
        pass(0.3f);
        EXPECT_THAT(shown_places(), ElementsAre(s32(chosen_cars[0]), 3 * car_types + 7));
        press(pad_b);
        EXPECT_EQ(things_in_use(), before);
    });
}

TEST_F(CarSetupScreen, WithoutTheMemoryExpansionCircuitsHaveOneGhostAndOneKindOfRims)
{
    play(
        [&] {
            ASSERT_TRUE(walk_to(state_race_options));
            const auto before = things_in_use();
            enter(RaceMode::Ghost, 1);
            // One view is for the player and one for the single ghost.
            EXPECT_EQ(view_count, 2);
            // Only the first option_counts[0] entries of the list are valid; what lies after them
            // must not be counted.
            const auto offered = std::span(option_lists[0]).first(option_counts[0]);
            for (const auto& [option, count] : {std::pair(FirstGhost, 1), {SecondGhost, 0}, {ThirdGhost, 0}, {Rims, 0}})
                EXPECT_EQ(std::ranges::count(offered, option), count) << option;
            press(pad_b);
            EXPECT_EQ(things_in_use(), before);
            // On a battle track the same small console does offer rims, and go_to() fails if the
            // option isn't in the list.
            selected_track = first_battle_track;
            enter(RaceMode::Single, 1);
            go_to(Rims);
        },
        4 << 20);
}

// How much of the gauge of the chosen wheels is full.
static f32 filled_part_of_gauge()
{
    // The image holds several strips one above the other, and the last is the bright filling. An
    // element shows that strip when its top lies at (gauge_strips - 1) / gauge_strips of the
    // height.
    constexpr s32 bright_filling = gauge_strips - 1;
    u16 image = 0;
    find_sprite_by_name(put(first_text, "wheel gauge"), image, 0, resource_bank_count - 1);
    for (const FlatElement& gauge : flat_elements)
        if (gauge.state == Drawn && u16(gauge.image_handle) == image &&
            gauge.top == bright_filling * gauge.height / gauge_strips)
            return f32(gauge.right) / f32(gauge.width - 1);
    // The right edge above is the last column drawn, hence the division by width - 1: with a width
    // of 64, a right edge of 63 gives exactly 1 and one of 0 gives 0. The -1 means that no filling
    // is drawn, which neither expectation can mistake for an empty gauge.
    return -1;
}

TEST_F(CarSetupScreen, WhatAProfileHoldsIsLoweredToWhatIsOfferedAndWheelsKeepTheirSize)
{
    play([&] {
        ASSERT_TRUE(walk_to(state_race_options));
        set_class_byte1(guest, 8);
        set_class_byte2(guest, 255);
        // Stores -1 in twelve entries for car 5, a value that no option offers. The screen must
        // bring each down to something that can be chosen, and the check of entry 1 shows that the
        // lowered value is written back to the profile.
        for (u8 choice = 0; choice < 12; ++choice) save_block_set_entry(guest, 5, choice, -1);
        wheel_sizes_are_free = 1;
        enter(RaceMode::Single, 1);
        ASSERT_EQ(chosen_cars[0], 5);
        for (const auto& [option, value] :
             {std::pair(Transmission, 1), {Tuning, 2}, {Engine, 2}, {Tyres, 0}, {Wings, 1}, {Rims, 20}})
            EXPECT_EQ(value_of(0, option), value) << option;
        EXPECT_EQ(get_profile_table_byte(guest, 5, 1), 2);

        for (const Option wheels : {FrontWheels, RearWheels}) {
            go_to(wheels);
            // The size starts at the largest, so the first step comes round to 0 and the others
            // add 5: the sixteen steps store 0, 5, 10 and so on up to 75. That is the largest
            // again, which is why the gauge is full after the loop and empty after one more press.
            for (s32 step = 0; step < 16; ++step) {
                change_option(0, wheels, 1);
                EXPECT_EQ(get_profile_table_byte(guest, 5, 10 + wheels - FrontWheels), 5 * step);
            }
            pass(0.3f);
            const Node wheel = car_models[5].wheels[wheels == FrontWheels ? FrontLeft : RearRight];
            EXPECT_EQ(node_get_transform(wheel)->rotation.up.y, largest_wheel);
            EXPECT_EQ(filled_part_of_gauge(), 1);
            press(pad_right);
            EXPECT_EQ(filled_part_of_gauge(), 0);
        }

        std::ranges::fill(open_cars[0], 0);
        press(pad_right);
        EXPECT_EQ(chosen_cars[0], 5) << "the search for a car ends where there is none";
    });
}

TEST_F(CarSetupScreen, ABattleWaitsForAllPlayersWhoWearThePaintOfTheirTeams)
{
    play([&] {
        enter(RaceMode::Battle, 3);
        EXPECT_EQ(view_count, 4);
        EXPECT_THAT(std::vector(option_lists[1], option_lists[1] + option_counts[1]),
                    ElementsAre(Car, Transmission, Tuning, Engine, Tyres, Chassis, Team, Rims));
        // The third player runs past many cars and stops at car 4. Only the three cars that are
        // chosen may still have a model, one in each player's block.
        for (s32 i = 0; i < 20; ++i) press(pad_right, 2);
        pass(0.3f);
        EXPECT_THAT(shown_places(), ElementsAre(2, car_types + 2, 2 * car_types + 4)) << "those passed over have made room";
        change(Transmission, pad_right, 1);
        EXPECT_EQ(player_inputs[1].transmission, 6);

        // With teams 0, 1 and 0, one step down would put the second player in team 0 with the
        // others. That team is passed over, and the choice goes round to 3.
        car_teams[0] = car_teams[2] = 0, car_teams[1] = 1;
        change(Team, pad_left, 1);
        EXPECT_EQ(car_teams[1], 3) << "with all in one team there would be no battle";

        // The first two players accept, the first takes it back and the third accepts. That leaves
        // the first as the one who isn't ready, so a second later the screen must still be there.
        for (const s32 player : {0, 1}) press(pad_a, player);
        press(pad_b, 0);
        press(pad_a, 2);
        pass(1);
        ASSERT_EQ(state_flags, state_car_setup) << "the first player has changed his mind";
        // Collects each text that is drawn, followed by a bar; the text is the routine's third
        // argument, in the register two after a0. The list is cleared before time passes, so it
        // holds nothing older than the frames that follow.
        const Instead words(draw_text, [](u8*, zarn_context* cpu) { drawn += get(Text(u32(cpu->r[reg::a0 + 2]))) + '|'; });
        drawn.clear();
        pass(0.1f);
        EXPECT_THAT(drawn, testing::HasSubstr("|Player 2|Waiting for|Player 1|"));
        EXPECT_THAT(car_slots[1].colours, testing::Each(u8(team_paints[3])));
        // The first player has already withdrawn his consent, so this time the button leaves the
        // screen.
        press(pad_b, 0);
        EXPECT_EQ(state_flags, state_race_options);
    });
}

namespace {

// A ghost is written as its time, with a mark for what is special about it: the player's own, another track's, an unreadable
// one, one with a car that doesn't exist. The last three of a list are the best in memory, and the others lie on a pak.
struct GhostChoice : Game {
    // The handles, records, streams and places of streams lie in separate stretches of free
    // memory. An index means the same ghost in all of them, and also in words.
    const Ghost ghosts{free_memory};
    const Ptr<GhostRecord> records{free_memory + 0x100};
    const Ptr<InputStream> streams{free_memory + 0x1000};
    const Ptr<Ptr<InputStream>> stream_places{free_memory + 0x2000};
    const Ptr<Profile> profile{free_memory + 0x3000};
    std::vector<std::string> words;
    const Instead closing{close_save_file, [](u8*, zarn_context*) {}};
    // Loading succeeds if the ghost has samples. lay_out() gives none to a word that ends in 'u',
    // which makes that ghost unreadable.
    const Instead loading{reload_save_file,
                          [](u8*, zarn_context* cpu) { cpu->r[reg::v0] = bool((*Ghost(u32(cpu->r[reg::a0])))->samples); }};

    void lay_out(const std::string& list)
    {
        std::istringstream text(list);
        words.assign(std::istream_iterator<std::string>(text), {});
        // The last three words are the best ghosts in memory, so a list needs at least three, with
        // "-" for an empty place.
        const s32 on_pak = s32(words.size()) - 3;
        guest_profiles[0] = profile;
        profile->identity[0] = 7;
        race_mode = RaceMode::Ghost;
        expansion_memory_flag = 1;
        open_ghosts->first = on_pak ? ghosts : nullptr;
        best_ghosts = ghosts + on_pak;
        // Ghosts on the pak are chained through next and the last of them ends the chain; the best
        // ones are found by their position. The number is read up to the mark, so "4*" is a time
        // of 4. The identity 7 is the player's, as in his profile above, and the car type
        // car_types is one past the last that exists.
        for (s32 i = 0; const std::string& word : words) {
            GhostRecord& record = *(ghosts[i] = records + i);
            record.next = i + 1 < on_pak ? ghosts + i + 1 : nullptr;
            stream_places[i] = streams + i;
            record.stream = word == "-" ? nullptr : stream_places + i;
            record.race_time = f32(std::atoi(word.c_str()));
            record.identity[0] = word.ends_with('*') ? 7 : 8;
            record.track = word.ends_with('t');
            record.samples = Ptr<Ptr<u8>>(word.ends_with('u') ? 0 : free_memory);
            streams[i++].car_type = word.ends_with('c') ? car_types : 0;
        }
        check_ghosts();
    }

    // A handle is four bytes long, so the distance from the first one divided by 4 is the index of
    // the word.
    std::string word_of(Ghost ghost) { return ghost ? words[(ghost.address - ghosts.address) / 4] : "-"; }
    std::string chosen() { return word_of(car_ghosts[1]) + ' ' + word_of(car_ghosts[2]) + ' ' + word_of(car_ghosts[3]); }
};

}

TEST_F(GhostChoice, TakesTheFastestOrThoseNextToThePlayer)
{
    // By time, the three fastest are taken. Otherwise the player's own best ghost decides: in "1 2
    // 3 4* 5 6* -" the two just ahead of 4* come along, while in "3 4* 5 6 - -" only 3 is ahead
    // and 5 fills the place. Without a ghost of his own he gets the slowest three, 5 7 9. Ghosts
    // marked t, u or c are passed over in both ways.
    constexpr struct {
        const char *known, *fastest, *equals;
    } cases[] = {
        {"- - -", "- - -", "- - -"},
        {"5 3 9 7 1 -", "1 3 5", "5 7 9"},
        {"4 - - 2", "2 4 -", "2 4 -"},
        {"1 2 3 4* 5 6* -", "1 2 3", "2 3 4*"},
        {"3 4* 5 6 - -", "3 4* 5", "3 4* 5"},
        {"4 4* 6 5 - -", "4 4* 5", "4* 4 5"},
        {"1t 2u 3c 4 5 9u 9t 9c -", "4 5 -", "4 5 -"},
    };
    for (const auto& [known, fastest, equals] : cases) {
        lay_out(known);
        for (const bool by_time : {true, false}) {
            ghosts_by_time = by_time;
            pick_ghost_opponents();
            EXPECT_EQ(chosen(), by_time ? fastest : equals) << known;
        }
        // The loop ends with by_time false, so this is the first ghost of the second way of
        // choosing. Without the expansion memory that one stays and the other two places are
        // empty; lay_out() turns the memory on again for the next case.
        const std::string first = word_of(car_ghosts[1]);
        expansion_memory_flag = 0;
        pick_ghost_opponents();
        EXPECT_EQ(chosen(), first + " - -") << known;
    }
}

TEST_F(GhostChoice, StepsThroughThoseNotTakenAndForgetsThoseThatAreGone)
{
    lay_out("1 2t 3 4c 5 - 7");
    // The ghost 3 is taken by another place, 2t belongs to another track and 4c has no valid car.
    // From no ghost, the steps forward thus meet 1, 5, 7 and none again, and the steps back the
    // same in reverse.
    car_ghosts[3] = ghosts + 2;
    for (const auto& [step, expected] : {std::pair(1, "157-"), {-1, "751-"}}) {
        std::string seen;
        for (s32 i = 0; i < 4; ++i) seen += word_of(car_ghosts[1] = step_ghost_choice(car_ghosts[1], step));
        EXPECT_EQ(seen, expected);
    }

    // The ghost 7 is one of the best in memory, while 3 came from the pak. Once the pak's list is
    // empty, check_ghosts() drops 3 and keeps 7, and close_ghosts() then moves 7 up to the first
    // place.
    car_ghosts[2] = ghosts + 6;
    open_ghosts->first = nullptr;
    check_ghosts();
    EXPECT_EQ(chosen(), "- 7 -");
    close_ghosts();
    EXPECT_EQ(chosen(), "7 - -");
}
