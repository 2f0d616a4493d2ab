// The settings screens, as a player walks through them.
#include "game/core/devices/screen.h"
#include "game/core/settings.h"
#include "game/menus/controls/labels.h"
#include "game/menus/pause_box.h"
#include "game/menus/settings/general_settings.h"
#include "game/menus/settings/screen_position.h"
#include "game/menus/settings/sound_screen.h"
#include "game/saves/profiles/profile_block.h"
#include "game/scene/flat.h"
#include "game/sound/commands.h"
#include "game/text/text_bank.h"
#include "tests/game/game.h"
#include "tests/game/played.h"

#include <gmock/gmock.h>

using namespace game;
using testing::ElementsAre;

namespace {

struct Change {
    std::vector<u16> buttons;
    Setting setting;
    s8 before, after;
};

struct Visit {
    u32 state;
    PauseItem item;
    const SettingsPage& page;
    std::vector<Change> changes;
};

const Visit visits[] = {
    {state_settings,
     PauseItem::Settings,
     settings_screen::page,
     {{{pad_down, pad_right}, Setting::Map, 1, 0},
      {{pad_up, pad_up, pad_left}, Setting::ViewIcons, 0, 1}}},  // past the language, which is not offered
    {state_sounds,
     PauseItem::Sound,
     sound_screen::page,
     {{{pad_right}, Setting::EffectVolume, 10, 0},
      {{pad_down, pad_left}, Setting::MusicVolume, 0, 10},
      {{pad_down, pad_right, pad_right}, Setting::Music, 12, 0},
      {{pad_down, pad_left}, Setting::SoundOutput, 0, 1}}},
    {state_screen_position,
     PauseItem::ScreenPosition,
     position_screen::page,
     {{{pad_right, pad_right}, Setting::ScreenY, 31, 32},
      {{pad_down, pad_left, pad_a}, Setting::ScreenX, 0, -1},
      {{pad_down, pad_a}, Setting::ScreenX, 0, 0}}},
};

class SettingsScreens : public Played {
protected:
    static void prepare(const Visit& visit)
    {
        for (const Change& change : visit.changes) setting(change.setting) = change.before;
    }

    void change_and_leave(const Visit& visit, s32 port)
    {
        for (const Change& change : visit.changes) {
            press_each(change.buttons, port);
            EXPECT_EQ(s8(setting(change.setting)), change.after) << "setting " << s32(change.setting);
        }
        press(pad_b, port);
    }
};

TEST_F(SettingsScreens, ChangeTheirSettingsInTheFrontEndAndLeaveNoNodes)
{
    play([&] {
        ASSERT_TRUE(reach(state_start_screen, 20));
        pass(1);
        press(pad_start);
        for (const Visit& visit : visits) {
            ASSERT_TRUE(reach(state_main_menu, 2));
            prepare(visit);
            request_game_state(visit.state);
            pass(0.5f);
            EXPECT_NE(visit.page.title().node, -1);
            change_and_leave(visit, 0);
            for (s32 i = 0; i < visit.page.item_count(); ++i) EXPECT_EQ(visit.page.items[i].node, -1);
        }
        EXPECT_TRUE(reach(state_main_menu, 2));

        settings_screen::offered[settings_screen::language_row] = 1;  // as a cartridge with several does
        std::ranges::fill(settings_screen::language_names, put(first_text, "LANGUAGE"));
        request_game_state(state_settings);
        pass(0.5f);
        press(pad_right);
        EXPECT_EQ(setting(Setting::Language), 1);
    });
}

TEST_F(SettingsScreens, ObeyOnlyWhoHasPausedTheRace)
{
    play([&] {
        ASSERT_TRUE(reach(state_start_screen, 20));
        ASSERT_TRUE(begin_race(2));
        ASSERT_TRUE(reach(state_race_runs, 10));
        press(pad_start, 1);
        for (const Visit& visit : visits) {
            ASSERT_EQ(open_menu_box(), MenuBox::Pause);
            prepare(visit);
            race_menu_cursor = visit.item;
            press(pad_a, 1);
            press(pad_b, 0);
            change_and_leave(visit, 1);
        }
        EXPECT_EQ(open_menu_box(), MenuBox::Pause);
        EXPECT_FALSE(map_shown);
    });
}

TEST_F(SettingsScreens, AVolumeAndAnOffsetHoldAtOnce)
{
    play([&] {
        ASSERT_TRUE(walk_to(state_main_menu));
        const Instead fade(sound_post_volume_fade, [](u8*, zarn_context* cpu) {
            drawn = std::string(cpu->r[reg::s1] ? "music" : "") + (cpu->r[reg::s2] ? "effects" : "");
        });
        press_each({pad_down, pad_down, pad_down, pad_a, pad_left});
        EXPECT_EQ(drawn, "effects");
        press_each({pad_down, pad_left});
        EXPECT_EQ(drawn, "music");
        press_each({pad_b, pad_down, pad_a, pad_left, pad_down, pad_right, pad_right});
        VideoRegisters screen{};
        while (const auto later = host.screens.try_pop()) screen = *later;
        EXPECT_EQ(std::pair(screen.right, screen.down), std::pair(2, -1)) << "pixels and lines";
    });
}

TEST_F(SettingsScreens, TheMusicOfASilentRaceBeginsWhenItIsTurnedUp)
{
    play([&] {
        ASSERT_TRUE(reach(state_start_screen, 20));
        setting(Setting::MusicVolume) = 0;
        ASSERT_TRUE(begin_race(1));
        ASSERT_TRUE(reach(state_race_runs, 10));
        press(pad_start);
        race_menu_cursor = PauseItem::Sound;
        press_each({pad_a, pad_down});
        drawn.clear();
        const Instead load(sound_post_load_group, [](u8*, zarn_context*) { drawn = "music"; });
        press(pad_right);
        EXPECT_EQ(drawn, "music");
    });
}

// From the top down, by the cells of their image.
std::vector<s32> shown_pictures(s32 size)
{
    std::vector<s32> cells;
    for (s32 i = 0; i < flat_element_count; ++i)
        if (const FlatElement& picture = flat_elements[i];
            picture.state == Drawn && picture.height == size && picture.width > 10 * size)
            cells.push_back(picture.left / size);
    return cells;
}

s32 cell(s32 picture) { return controls::picture_cells[picture]; }

TEST_F(SettingsScreens, ControlsThatClashMustBeMendedBeforeTheProfileKeepsThem)
{
    using namespace controls;
    constexpr s32 a = 1, b = 2, z = 7, other_stick = 25;
    play([&] {
        ASSERT_TRUE(walk_to(state_profiles));
        const auto before = things_in_use();
        Profile& guest = *guest_profiles[0];
        guest.controls[Brake] = 200;
        press_each({pad_right, pad_a});
        EXPECT_EQ(chosen_bindings[0][Brake], b) << "the profile holds what is no control";

        press_each({pad_right, pad_b});
        ASSERT_TRUE(is_open[0]);
        EXPECT_THAT(clashes[0], ElementsAre(1, 1, 0, 0, 0, 0, 0, 0, 0, 0));
        for (const s32 row : {Brake, Defaults, Throttle, Brake}) {
            press(pad_down);
            EXPECT_EQ(cursors[0], row);
        }
        press(pad_left);
        EXPECT_EQ(chosen_bindings[0][Brake], a);
        press_each({pad_left, pad_down, pad_right});
        EXPECT_THAT(std::span(chosen_bindings[0]).first(3), ElementsAre(b, other_stick, other_stick));
        EXPECT_THAT(shown_pictures(14), testing::IsSupersetOf({cell(pedal_stick_picture), cell(other_stick)}));

        const auto without_pak = std::exchange(dravik::rumble_pak_query_hook, [](bool) { return true; });
        press_each({pad_b, pad_right, pad_a, pad_up, pad_up, pad_right, pad_b});  // the rumble alone must be kept too
        dravik::rumble_pak_query_hook = without_pak;
        EXPECT_FALSE(is_open[0]);
        EXPECT_EQ(things_in_use(), before);
        const Ptr<u8> kept = block_of(address_of(guest_profiles)) + controls_section.data();
        EXPECT_EQ(kept[Throttle], b);
        EXPECT_EQ(kept[Rumble], 2);

        chosen_bindings[0][Throttle] = z;
        ASSERT_TRUE(walk_to(state_race_load));
        EXPECT_EQ(u32(player_inputs[0].throttle), control_masks[b]) << "the profile brings its controls along";
    });
}

TEST_F(SettingsScreens, AnybodyCanJoinTheControlsOverARaceWhichStayUntilTheLastHasLeft)
{
    using namespace controls;
    play([&] {
        ASSERT_TRUE(reach(state_start_screen, 20));
        ASSERT_TRUE(begin_race(2));
        press(pad_start, 1);
        race_menu_cursor = PauseItem::Controls;
        const auto before = things_in_use();
        press_each({pad_a, pad_up, pad_up}, 1);
        EXPECT_EQ(cursors[1], Unlisted + 1) << "there is no rumble pak";
        EXPECT_THAT(shown_pictures(10), ElementsAre(cell(14), cell(8), cell(7))) << "the list has scrolled to its end";

        press_each({pad_a, pad_left});
        press(pad_b, 1);
        ASSERT_EQ(open_menu_box(), MenuBox::Controls);
        press(pad_start, 0);
        EXPECT_EQ(open_menu_box(), MenuBox::Pause);
        EXPECT_TRUE(player_inputs[0].throttle == PedalSource::StickYToo);
        EXPECT_EQ(things_in_use(), before);
    });
}

}

// Texts come from mods too. Behind the room of this one lies the stack of whoever asked for the title.
TEST_F(SettingsScreens, ATitleStaysInItsRoomHoweverLongItIs)
{
    play([&] {
        ASSERT_TRUE(reach(state_start_screen, 10));
        text_bank_strings[missing_controller_text] = put(first_text, std::string(400, 'x'));
        race_menu_pad_missing = 1;
        const Local<u8> stack(400);
        update_title_panel();
        EXPECT_EQ(std::count(&stack[0], &stack[0] + 400, 0), 400);
    });
}
