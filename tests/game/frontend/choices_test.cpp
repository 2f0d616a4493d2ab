// The screens on which a race, a series and the extras are chosen, and the records.
#include "game/core/heap.h"
#include "game/frontend/race_options/outlines.h"
#include "game/saves/awards.h"
#include "game/saves/profile_choices.h"
#include "game/saves/profile_settings.h"
#include "game/scene/flat.h"
#include "game/scene/models.h"
#include "tests/game/played.h"

#include <algorithm>
#include <map>

using namespace game;
using namespace game::frontend;

namespace {

struct Choices : Played {
    void press_each(std::initializer_list<u16> buttons)
    {
        for (const u16 button : buttons) press(button);
    }

    // The screen of modes suggests the one that the profile had last.
    void choose_mode(RaceMode mode)
    {
        ASSERT_TRUE(walk_to(state_profiles));
        set_profile_class(address_of(guest_profiles), u8(mode));
        ASSERT_TRUE(walk_to(state_race_kinds));
        press(pad_a);
        ASSERT_TRUE(race_mode == mode);
    }

    void go_to(race_options::Option option)
    {
        for (s32 i = 0; i < race_options::listed_count && race_options::chosen_option() != option; ++i) press(pad_down);
        ASSERT_EQ(race_options::chosen_option(), option);
    }
};

}

static auto things_in_use()
{
    const auto is_node = [](const ObjectNode& node) { return node.model_handle != free_node; };
    const auto is_element = [](const FlatElement& element) { return element.state != Free; };
    return std::tuple(heap_free_total(nullptr), std::count_if(nodes.begin(), nodes.begin() + node_count, is_node),
                      std::count_if(flat_elements.begin(), flat_elements.begin() + flat_element_count, is_element));
}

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
        press_each({pad_a, pad_left});
        EXPECT_EQ(selected_track, 3) << "the last two circuits are not earned yet";
        press_each({pad_down, pad_left, pad_left, pad_left, pad_down, pad_right, pad_b});
        ASSERT_EQ(state_flags, state_race_kinds);
        EXPECT_EQ(things_in_use(), before);

        selected_track = 0;
        store_save_setting(address_of(guest_profiles), Setting::Fog, 100);
        press(pad_a);
        go_to(ComputerCars);
        press(pad_left);
        ASSERT_TRUE(walk_to(state_race_load) && reach(state_countdown, 2));
        EXPECT_EQ(selected_track, 3);
        EXPECT_EQ(race_laps, 8);
        EXPECT_EQ(track_variant, 1);
        EXPECT_EQ(car_count, 5);
        EXPECT_EQ(fog_level, 0) << "no fog is as thick as the profile said";
    });
}

TEST_F(Choices, TheOptionsFollowTheGoalAndASearchWithoutATrackEnds)
{
    using namespace race_options;
    play([&] {
        choose_mode(RaceMode::Tricks);
        EXPECT_EQ(selected_track, first_trick_track);
        go_to(GoalOfTricks);
        for (const Option limit : {TrickMinutes, TrickScore, TrickWrecks, TrickMinutes}) {
            EXPECT_EQ(listed_options(), std::vector<s32>({Track, GoalOfTricks, limit, Direction, Wind}));
            press(pad_right);
        }
        enabled_tracks[first_trick_track] = 0;
        press_each({pad_up, pad_right});
        EXPECT_EQ(selected_track, first_trick_track);
    });
}

// Follows the model's list as the microcode does. Every edge must be run once in each direction, or the surface has a hole.
static f32 volume_of_closed_model(s32 number)
{
    std::array<Ptr<Vertex>, gfx::vertex_places> loaded;
    std::map<std::pair<u32, u32>, s32> edges;
    f32 volume = 0;
    const Ptr<ObjectHeader> model = model_header(find_model(race_options::track_model_names[number]));
    for (Ptr<GraphicsCommand> command = model->slots[0].commands; command->high >> 24 != gfx::EndList; ++command) {
        const u32 opcode = command->high >> 24, count = command->high >> 12 & 0xFF, end = command->high >> 1 & 0x7F;
        for (u32 i = 0; opcode == gfx::LoadVertices && i < count; ++i) loaded[end - count + i] = Ptr<Vertex>(command->low) + i;
        if (opcode != gfx::TwoTriangles) continue;
        for (const u32 word : {command->high, command->low}) {
            const auto corner = [&](s32 i) { return loaded[word >> (17 - 8 * (i % 3)) & 0x7F]; };
            const auto place = [&](s32 i) {
                return Vec3{f32(corner(i)->x), f32(corner(i)->y), f32(corner(i)->z)} * (1 / 16.0f);
            };
            for (s32 i = 0; i < 3; ++i) edges[{corner(i).address, corner(i + 1).address}] += 1;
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
        constexpr f32 cross_section = 200 * 100, length_of_bowl = 3500;
        const f32 volume = volume_of_closed_model(0);
        EXPECT_NEAR(volume / cross_section, length_of_bowl, 150);
        EXPECT_EQ(volume_of_closed_model(large_tube), volume);
        go_to(Direction);
        press(pad_right);
        EXPECT_NEAR(volume_of_closed_model(large_tube) / volume, -1, 0.01);
    });
}
