#include "game/core/race_rules.h"
#include "game/frontend/codes.h"
#include "game/scene/nodes.h"
#include "game/scene/quads.h"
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

static auto things_in_the_scene()
{
    return std::pair(
        std::count_if(nodes.begin(), nodes.begin() + node_count, [](auto& node) { return node.model_handle != free_node; }),
        std::ranges::count_if(sprite_quads, [](SpriteQuad& quad) { return quad.vertex_count != 0; }));
}

TEST_F(Menus, ThreePlayersWalkToTheModesAndBackAndLeaveNothingBehind)
{
    play([&] {
        open_main_menu(3);
        const auto before = things_in_the_scene();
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
        EXPECT_EQ(things_in_the_scene(), before);

        press(pad_start);
        for (const s32 port : {0, 1, 2}) press(pad_start, port);
        press(pad_down);
        press(pad_a);
        EXPECT_TRUE(race_mode == RaceMode::Practice);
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
