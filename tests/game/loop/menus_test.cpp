#include "game/core/race_rules.h"
#include "game/frontend/codes.h"
#include "game/menus/controls/screen.h"
#include "game/menus/pause_box.h"
#include "game/saves/paks/notes.h"
#include "game/saves/paks/paks.h"
#include "game/saves/profiles/profile_choices.h"
#include "tests/game/game.h"
#include "tests/game/played.h"

#include <algorithm>

using namespace game;

namespace {

struct Menus : Played {
    void open_main_menu(s32 controllers)
    {
        for (s32 port = 0; port < controllers; ++port) {
            host.connected[port].connected_device = ConnectedDevice::Controller;
            host.inputs[port].emplace();
        }
        ASSERT_TRUE(reach(state_start_screen, 10));
        pass(1);
        press(pad_start);
        ASSERT_EQ(state_flags, state_main_menu);
    }
};

}

TEST_F(Menus, ThreePlayersWalkToTheModesAndBackAndLeaveNothingBehind)
{
    play([&] {
        open_main_menu(3);
        const auto before = things_in_use();
        press(pad_left);
        ASSERT_EQ(player_count, 3);
        press(pad_a);
        ASSERT_EQ(state_flags, state_profiles);
        EXPECT_EQ(view_count, 4);

        for (const s32 port : {0, 2}) press(pad_a, port);
        press(pad_b, 2);
        press(pad_a, 1);
        ASSERT_EQ(state_flags, state_profiles) << "the third player has changed his mind";
        press(pad_a, 2);
        ASSERT_EQ(state_flags, state_race_kinds);
        EXPECT_EQ(view_count, 1);

        press(pad_b);
        ASSERT_EQ(state_flags, state_profiles);
        press(pad_b, 1);
        ASSERT_EQ(state_flags, state_main_menu);
        EXPECT_EQ(things_in_use(), before);

        press(pad_start);
        for (const s32 port : {0, 1, 2}) press(pad_start, port);
        press(pad_down);
        press(pad_a);
        EXPECT_TRUE(race_mode == RaceMode::Obstacles) << "three players are offered no race of laps";
    });
}

TEST_F(Menus, ACodeCountsOnlyWithoutAPauseOrAWrongButton)
{
    play([&] {
        open_main_menu(1);
        const auto unlocks = [&](const auto& interruption) {
            pass(1.1f);
            press_each({pad_left, pad_left, pad_right});
            interruption();
            press_each({pad_right, pad_left, pad_right});
            return codes_entered[extras_code] != 0;
        };
        EXPECT_FALSE(unlocks([&] { pass(1); }));
        EXPECT_FALSE(unlocks([&] { press(pad_down); }));
        EXPECT_TRUE(unlocks([] {}));
    });
}

namespace {

constexpr u16 pad_z = 0x2000;

struct Walk : Menus, testing::WithParamInterface<s32> {
    const s32 players = GetParam();
    char next_note = 'A';

    void go(std::initializer_list<u16> buttons, u32 screen, s32 pressing_players = 1)
    {
        for (const u16 button : buttons)
            for (s32 port = 0; port < pressing_players; ++port) press(button, port);
        EXPECT_EQ(state_flags, screen);
    }

    void through_the_main_menu()
    {
        for (const u32 screen :
             {state_records, state_settings, state_sounds, state_screen_position, state_unlockable_options}) {
            go({pad_down, pad_a}, screen);
            go({pad_b}, state_main_menu);
        }
    }

    // They come only after power-on, so the way back from the main menu is diverted.
    void through_the_pak_screens()
    {
        for (s32 port = 0; port < players; ++port)
            while (pak_ports[port].current && count_free_pak_notes(port))
                ASSERT_TRUE(create_pak_note(port, put(first_text, {next_note++}), second_text, 1, 1, 1));
        host.inputs[0]->buttons = pad_b;
        ASSERT_TRUE(pass_until([] { return requested_state_flags == state_start_screen; }, 1));
        request_game_state(state_pak_check);
        go({pad_b}, state_pak_check);
        go({pad_down, pad_a}, state_pak_manager);
        go({pad_a, pad_z | pad_l, pad_left, pad_a, pad_b, pad_b}, state_start_screen);
        go({pad_start}, state_main_menu);
    }

    void to_the_cars_and_back()
    {
        player_count = players;
        go({pad_start}, state_profiles);
        go({pad_right, pad_a}, state_profiles, players);
        EXPECT_TRUE(controls::is_open[players - 1]);
        go({pad_b, pad_start}, state_race_kinds, players);
        go({pad_a}, state_race_options);
        go({pad_a}, state_car_setup);
        go({pad_right, pad_down}, state_car_setup, players);
        go({pad_b, pad_b}, state_race_kinds);
        if (players == 1) {
            go({pad_down, pad_down, pad_down, pad_a}, state_series);
            go({pad_b}, state_race_kinds);
            set_profile_class(address_of(guest_profiles), u8(RaceMode::Single));
        }
        go({pad_b, pad_b}, state_main_menu);
    }

    void to_a_race()
    {
        go({pad_start}, state_profiles);
        go({pad_start}, state_race_kinds, players);
        go({pad_a, pad_a}, state_car_setup);
        for (s32 port = 0; port < players; ++port) press(pad_a, port);
        ASSERT_TRUE(reach(state_countdown, 2));
    }

    void through_the_pause_menu()
    {
        const s32 last = players - 1;
        press(pad_start, last);
        race_clock = 60;  // so that there is something to ask about
        const auto before = things_in_use();
        for (const MenuBox box : {MenuBox::Settings, MenuBox::Controls, MenuBox::Sound, MenuBox::ScreenPosition,
                                  MenuBox::RumblePaks, MenuBox::Restart, MenuBox::Leave}) {
            press_each({pad_down, pad_a}, last);
            EXPECT_EQ(open_menu_box(), box);
            press(pad_b, last);
            EXPECT_EQ(things_in_use(), before) << "box " << s32(box);
        }
        press_each({pad_a, pad_left, pad_a}, last);
        ASSERT_TRUE(reach(state_start_screen, 1));
        go({pad_start}, state_main_menu);
    }

    auto after_a_round()
    {
        codes_entered[extras_code] = 1;
        through_the_main_menu();
        through_the_pak_screens();
        to_the_cars_and_back();
        const auto before_the_race = things_in_use();
        to_a_race();
        through_the_pause_menu();
        return std::pair(before_the_race, things_in_use());
    }
};
INSTANTIATE_TEST_SUITE_P(, Walk, testing::Values(1, 4));

}

// The first round loads the fonts, which stay.
TEST_P(Walk, ThroughEveryScreenLeavesHeapAndPoolsAsTheyWere)
{
    play([&] {
        open_main_menu(players);
        const auto first = after_a_round().second;
        EXPECT_EQ(after_a_round(), std::pair(first, first));
    });
}
