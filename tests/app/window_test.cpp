/*
 * Runs the program's window and event loop on SDL's dummy video driver, so that no display is
 * needed. The fixture opens a window before each test and quits SDL after it, and it also stands
 * in for the menus, where it counts quit prompts and keeps dropped paths. Tests queue SDL events
 * through send(), which lets the loop handle them and then updates the window's mode, or they call
 * the loop directly, and look at SDL's state or the fixture's fields.
 */
#include "app/window.h"

#include "app/event_loop.h"
#include "base/folders.h"
#include "runtime/start.h"
#include "settings/settings.h"
#include "tests/app/no_menus.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>

using namespace dravik;

namespace {

class Window : public testing::Test, public NoMenus {
protected:
    zarninput::Input input;
    EventLoop events{input, *this};
    int prompts = 0;
    std::vector<base::Path> dropped;

    Window()
    {
        // SDL looks for the driver's name as it starts video, so this must come before
        // start_video().
        setenv("SDL_VIDEODRIVER", "dummy", 1);
        start_video();
        create_window(640, 480);
    }
    ~Window() override { SDL_Quit(); }

    bool open_quit_game_prompt() override { return ++prompts > 0; }
    void drop_files(const std::vector<base::Path>& paths) override { dropped = paths; }

    // Gives whether the program goes on.
    bool send(std::vector<SDL_Event> all)
    {
        for (SDL_Event& event : all) SDL_PushEvent(&event);
        // Events after a stop stay in SDL's queue, where the next send() of the same test would
        // meet them.
        bool goes_on = true;
        while (goes_on && SDL_HasEvents(SDL_QUIT, SDL_DROPCOMPLETE)) goes_on = events.handle_events();
        update_window_mode();
        return goes_on;
    }
    void press(SDL_Scancode key, Uint16 modifiers, bool repeats = false)
    {
        SDL_Event event{SDL_KEYDOWN};
        // The key code stays 0, so a press is known by its scancode and modifiers alone.
        event.key.keysym = {key, 0, modifiers, 0};
        event.key.repeat = repeats;
        send({event});
    }
};

}

TEST_F(Window, FillsTheScreenWhenThePlayerWants)
{
    const auto fills_screen = [] { return bool(SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN); };
    press(SDL_SCANCODE_F11, KMOD_NONE);
    EXPECT_TRUE(fills_screen());
    // A repeat that toggled would leave full screen again.
    press(SDL_SCANCODE_F11, KMOD_NONE, true);
    press(SDL_SCANCODE_RETURN, KMOD_NONE);
    EXPECT_TRUE(fills_screen());
    press(SDL_SCANCODE_RETURN, KMOD_RALT);
    EXPECT_FALSE(fills_screen());
}

// For a game in which one aims, while no menu lies over it.
TEST_F(Window, KeepsTheMouseThatAims)
{
    const auto report = [&] {
        Config& general = create_general_tab({.has_mouse_sensitivity = true});
        const auto is_kept = [&](double sensitivity, bool has_menu) {
            general.set_option_value("mouse_sensitivity", sensitivity);
            input.game_input_blocked = has_menu;
            std::ignore = events.handle_events();
            return SDL_GetRelativeMouseMode() ? '1' : '0';
        };
        std::string answers{is_kept(50, false)};
        zarn::start_game("");
        // A braced list is evaluated from left to right, so each call finds the state that the one
        // before it left.
        answers += {is_kept(50, false), is_kept(50, true), is_kept(50, false), is_kept(0, false)};
        std::fprintf(stderr, "%s\n", answers.c_str());
        // The started game ends with the death test's own process, without destructors.
        std::_Exit(0);
    };
    EXPECT_EXIT(report(), testing::ExitedWithCode(0), "01010\n");
}

TEST_F(Window, IsWhollyOnASmallScreen)
{
    SDL_DestroyWindow(window);
    create_window(1600, 1200);
    SDL_Rect screen;
    SDL_Point size;
    SDL_GetDisplayUsableBounds(0, &screen);
    SDL_GetWindowSize(window, &size.x, &size.y);
    ASSERT_LT(screen.w, 1600);
    EXPECT_LT(size.x, screen.w);
    EXPECT_LT(size.y, screen.h);
    // 3 * 1600 = 4 * 1200, so the shape is kept. A height rounded by one pixel already shifts this
    // by 4.
    EXPECT_NEAR(3 * size.x, 4 * size.y, 4);
}

TEST_F(Window, KnowsControllersFromAFileBesideTheProgram)
{
    const std::string id = "0300000012340000abcd000000010000";
    const base::Path file = base::program_folder() / "zarncontrollerdb.txt";
    std::ofstream(file) << id << ",Wheel,a:b3,platform:Linux,\n";
    const base::Path here = std::filesystem::current_path();
    std::filesystem::current_path("/");  // a player's own file there would come first
    start_video();
    std::filesystem::current_path(here);
    std::filesystem::remove(file);
    char* const mapping = SDL_GameControllerMappingForGUID(SDL_JoystickGetGUIDFromString(id.c_str()));
    EXPECT_TRUE(mapping && std::strstr(mapping, "a:b3"));
    SDL_free(mapping);
}

TEST_F(Window, LeavesTheKeysToTheGame) { EXPECT_FALSE(SDL_IsTextInputActive()); }

TEST_F(Window, AsksBeforeItClosesOnAGame)
{
    const SDL_Event close{.window = {SDL_WINDOWEVENT, 0, 0, SDL_WINDOWEVENT_CLOSE, 0, 0, 0, 0, 0}}, quit{SDL_QUIT};
    // SDL adds a quit of its own when the last window is closed, and the prompt has to swallow it.
    EXPECT_TRUE(send({close, quit}));
    EXPECT_FALSE(send({quit, close, quit})) << "a signal doesn't ask, and nothing is read after it";
    EXPECT_EQ(prompts, 1);
}

TEST_F(Window, HandsOverTheFilesOfEachDrop)
{
    // Whoever takes an SDL2 drop event frees its path with SDL_free, hence the copy.
    const auto file = [](const char* path) { return SDL_Event{.drop = {SDL_DROPFILE, 0, SDL_strdup(path), 0}}; };
    const SDL_Event begin{SDL_DROPBEGIN}, complete{SDL_DROPCOMPLETE};
    // Not by SDL's queue, which may take files from the desktop alone.
    for (const SDL_Event& event : {begin, file("old"), complete, begin, file("a"), file("b"), complete})
        events.handle_event(event);
    EXPECT_EQ(dropped, (std::vector<base::Path>{"a", "b"}));
}
