#include "ui/menus/user_interface.h"

#include "base/folders.h"
#include "runtime/start.h"
#include "settings/settings.h"
#include "tests/folder.h"
#include "ui/dialogs/file_dialog.h"

#include <gmock/gmock.h>

#include <fstream>
#include <thread>

namespace {

using namespace zarninput;
using namespace std::chrono_literals;
using testing::HasSubstr;

constexpr auto up = SDL_SCANCODE_UP, down = SDL_SCANCODE_DOWN, left = SDL_SCANCODE_LEFT, right = SDL_SCANCODE_RIGHT,
               accept = SDL_SCANCODE_RETURN, escape = SDL_SCANCODE_ESCAPE;

// A player at the launcher, without a window.
class Menus : public testing::Test {
protected:
    TestFolder folder;
    Input input;
    std::optional<zarnui::UserInterface> interface;
    zarnui::MenuKeys::Time now;

    void SetUp() override
    {
        base::data_folder = folder.path;
        dravik::load_settings();
        interface.emplace(input, "game");
        frame();
    }

    void frame()
    {
        interface->update({1280, 720}, now);
        input.finish_events();
    }

    void happen(const SDL_Event& event)
    {
        if (const auto passed = input.handle_event(event)) interface->queue_event(*passed);
        frame();
    }

    void type(std::initializer_list<SDL_Scancode> codes)
    {
        for (const SDL_Scancode code : codes) {
            SDL_Event event{.key = {}};
            event.type = SDL_KEYDOWN;
            event.key.keysym.scancode = code;
            event.key.keysym.sym = code == accept ? SDLK_RETURN : code == escape ? SDLK_ESCAPE : SDL_SCANCODE_TO_KEYCODE(code);
            happen(event);
        }
    }

    void push(std::initializer_list<SDL_GameControllerButton> buttons, Uint32 type = SDL_CONTROLLERBUTTONDOWN)
    {
        for (const SDL_GameControllerButton button : buttons) {
            SDL_Event event{.cbutton = {}};
            event.type = type;
            event.cbutton.button = Uint8(button);
            happen(event);
        }
    }

    void click(int x, int y)
    {
        for (const Uint32 type : {SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP}) {
            SDL_Event event{.button = {}};
            event.type = type;
            event.button.button = SDL_BUTTON_LEFT;
            event.button.x = x;
            event.button.y = y;
            happen(event);
        }
    }

    std::string file(const char* name) const { return base::read_file(folder.path / name).value_or(""); }
};

TEST_F(Menus, GraphicsWaitUntilTheyAreAppliedOrDiscarded)
{
    using zarn::config::ConfigValue;
    auto& graphics = dravik::graphics_config();
    type({up, up, accept, right, accept, down, left, escape, accept});
    EXPECT_FALSE(graphics.has_unapplied_changes());
    EXPECT_EQ(graphics.get_option_value("res_option"), ConfigValue(2u)) << "the question's focus is on Discard";

    type({accept, right, accept, down, left, down, right, right, escape, escape});
    EXPECT_TRUE(graphics.has_unapplied_changes()) << "closing the question answers nothing";
    type({escape, left, accept});
    EXPECT_EQ(graphics.get_option_value("ds_option"), ConfigValue(4u));
    EXPECT_THAT(file("graphics.json"), HasSubstr("Original2x"));
}

TEST_F(Menus, AHeldDirectionRepeatsUntilItIsLetGo)
{
    push({SDL_CONTROLLER_BUTTON_DPAD_UP, SDL_CONTROLLER_BUTTON_DPAD_UP, SDL_CONTROLLER_BUTTON_A,
          SDL_CONTROLLER_BUTTON_LEFTSHOULDER, SDL_CONTROLLER_BUTTON_DPAD_DOWN, SDL_CONTROLLER_BUTTON_DPAD_LEFT});
    for (const auto& [wait, volume] : {std::pair(499ms, 99), {1ms, 98}, {49ms, 98}, {1ms, 97}}) {
        now += wait;
        frame();
        EXPECT_EQ(dravik::main_volume, volume);
    }
    push({SDL_CONTROLLER_BUTTON_DPAD_LEFT}, SDL_CONTROLLERBUTTONUP);
    now += 1s;
    push({SDL_CONTROLLER_BUTTON_BACK});
    EXPECT_THAT(file("sound.json"), HasSubstr("97"));
}

TEST_F(Menus, TheMouseSetsASlider)
{
    click(640, 458);
    click(700, 118);
    EXPECT_NEAR(dravik::rumble_strength, 75, 10);
}

TEST_F(Menus, AKeyIsBoundAndKept)
{
    type({down, down, accept, down, down, accept, SDL_SCANCODE_P, escape});
    Input next_run;
    next_run.load();
    EXPECT_EQ(next_run.get_controls().profiles[sp_keyboard_profile_index].bindings(GameInput::Y_AXIS_POS)[0],
              key(SDL_SCANCODE_P));
}

TEST_F(Menus, AKeyboardAndOneControllerAreEnoughForTwo)
{
    input.change_controls([](Controls& controls) { controls.add_controller(0, {}); });
    type({down, down, accept});
    click(190, 635);
    type({SDL_SCANCODE_P});
    push({SDL_CONTROLLER_BUTTON_A});
    EXPECT_TRUE(input.get_controls().current_players().empty()) << "the press that joins doesn't confirm";
    push({SDL_CONTROLLER_BUTTON_A});
    ASSERT_EQ(input.get_controls().current_players().size(), 2u);

    click(220, 205);
    click(860, 200);
    push({SDL_CONTROLLER_BUTTON_Y});
    const Controls controls = input.get_controls();
    const InputProfile& second = controls.profiles[controls.get_player_profile_index(1, InputDevice::Controller)];
    EXPECT_EQ(second.bindings(GameInput::Y_AXIS_POS)[0], button(SDL_CONTROLLER_BUTTON_Y));
}

TEST_F(Menus, APickedCartridgeTakesThePlaceOfTheDemonstration)
{
    zarn::register_game({.game_id = "picked",
                         .display_name = "Picked",
                         .mod_game_id = "picked",
                         .internal_name = "Picked",
                         .entrypoint_address = 0,
                         .is_right_image = [](auto) { return true; }});
    std::ofstream(folder.path / "image") << "\x80\x37\x12\x40" << std::string(0x100000 - 4, 0);
    const auto desktop =
        std::exchange(zarnui::open_file_dialog, [](zarnui::FileChoice) { return std::vector{base::data_folder / "image"}; });
    interface.emplace(input, "picked");
    type({down, accept});
    for (int tries = 0; tries < 3000 && !zarn::is_rom_valid("picked"); ++tries) std::this_thread::sleep_for(10ms);
    zarnui::open_file_dialog = desktop;
    ASSERT_TRUE(zarn::is_rom_valid("picked"));

    type({down, accept, escape});
    EXPECT_NE(file("controls.json"), "") << "the focus is back on the first row, and Controls is the second";
}

// A game can't be stopped again, so it starts in a process of its own.
TEST_F(Menus, ARunningGameHasTheInputUntilAMenuOpens)
{
    const auto play = [&] {
        std::string story;
        const auto note = [&] { story += zarn::is_exit_requested() ? "exit " : input.game_input_blocked ? "menu " : "game "; };
        for (const SDL_Scancode code : {escape, accept, escape, escape}) {
            type({code});
            note();
        }
        for (const SDL_Scancode answer : {down, left}) {
            interface->ask_before_quitting();
            frame();
            type({down, answer, accept});
            note();
        }
        std::fputs(story.c_str(), stderr);
        std::filesystem::remove_all(folder.path);
        std::_Exit(!zarn::is_game_started());
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(play(), testing::ExitedWithCode(0), "menu game menu game game exit");
}

}
