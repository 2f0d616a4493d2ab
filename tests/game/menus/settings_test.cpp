// The settings screens, as a player walks through them.
#include "game/core/settings.h"
#include "game/menus/general_settings.h"
#include "game/menus/pause_box.h"
#include "game/menus/screen_position.h"
#include "game/menus/sound_screen.h"
#include "tests/game/played.h"

using namespace game;

namespace {

constexpr u16 dpad_up = 0x800, dpad_down = 0x400, dpad_left = 0x200, dpad_right = 0x100;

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
     {{{dpad_down, dpad_right}, Setting::Map, 1, 0},
      {{dpad_up, dpad_up, dpad_left}, Setting::ViewIcons, 0, 1}}},  // past the language, which is not offered
    {state_sounds,
     PauseItem::Sound,
     sound_screen::page,
     {{{dpad_right}, Setting::EffectVolume, 10, 0},
      {{dpad_down, dpad_left}, Setting::MusicVolume, 0, 10},
      {{dpad_down, dpad_right, dpad_right}, Setting::Music, 12, 0},
      {{dpad_down, dpad_left}, Setting::SoundOutput, 0, 1}}},
    {state_screen_position,
     PauseItem::ScreenPosition,
     position_screen::page,
     {{{dpad_right, dpad_right}, Setting::ScreenY, 31, 32},
      {{dpad_down, dpad_left, pad_a}, Setting::ScreenX, 0, -1},
      {{dpad_down, pad_a}, Setting::ScreenX, 0, 0}}},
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
            for (const u16 button : change.buttons) press(button, port);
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

}
