#include "game/core/race_rules.h"
#include "game/frontend/codes.h"
#include "game/saves/profile_choices.h"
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
        EXPECT_TRUE(race_mode == RaceMode::Practice);
    });
}

// The first round loads the fonts, which stay.
TEST_F(Menus, AWalkThroughEveryScreenLeavesHeapAndPoolsAsTheyWere)
{
    const std::pair<std::vector<u16>, u32> walk[] = {
        {{pad_down, pad_a}, state_records},
        {{pad_b, pad_down, pad_a}, state_settings},
        {{pad_b, pad_down, pad_a}, state_sounds},
        {{pad_b, pad_down, pad_a}, state_screen_position},
        {{pad_b, pad_down, pad_a}, state_unlockable_options},
        {{pad_b, pad_down, pad_a, pad_right, pad_a, pad_b}, state_profiles},  // and its controls
        {{pad_start, pad_a}, state_race_options},
        {{pad_a, pad_right, pad_down}, state_car_setup},
        {{pad_b, pad_b, pad_down, pad_down, pad_down, pad_a}, state_series},
        {{pad_b, pad_b, pad_b}, state_main_menu},
    };
    play([&] {
        open_main_menu(1);
        codes_entered[extras_code] = 1;
        const auto after_a_round = [&] {
            set_profile_class(address_of(guest_profiles), u8(RaceMode::Single));
            for (const auto& [buttons, screen] : walk) {
                for (const u16 button : buttons) press(button);
                EXPECT_EQ(state_flags, screen);
            }
            return things_in_use();
        };
        const auto first = after_a_round();
        EXPECT_EQ(after_a_round(), first);
    });
}

TEST_F(Menus, ACodeCountsOnlyWithoutAPauseOrAWrongButton)
{
    play([&] {
        open_main_menu(1);
        const auto unlocks = [&](const auto& interruption) {
            pass(1.1f);
            for (const u16 button : {pad_left, pad_left, pad_right}) press(button);
            interruption();
            for (const u16 button : {pad_right, pad_left, pad_right}) press(button);
            return codes_entered[extras_code] != 0;
        };
        EXPECT_FALSE(unlocks([&] { pass(1); }));
        EXPECT_FALSE(unlocks([&] { press(pad_down); }));
        EXPECT_TRUE(unlocks([] {}));
    });
}
