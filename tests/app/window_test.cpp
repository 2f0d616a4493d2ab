#include "app/window.h"

#include "app/graphics_settings.h"

#include <gtest/gtest.h>

using namespace dravik;

static void press(SDL_Scancode key, SDL_Keymod modifiers)
{
    SDL_Event event{};
    event.type = SDL_KEYDOWN;
    event.key.keysym.scancode = key;
    event.key.keysym.mod = Uint16(modifiers);
    handle_event(event);
    update_window_mode();
}

TEST(Window, FillsTheScreenWhenThePlayerWants)
{
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    send_graphics_settings();
    start_video();
    create_window(640, 480);
    const auto fills_screen = [] { return bool(SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN); };
    press(SDL_SCANCODE_F11, KMOD_NONE);
    EXPECT_TRUE(fills_screen());
    press(SDL_SCANCODE_RETURN, KMOD_NONE);
    EXPECT_TRUE(fills_screen());
    press(SDL_SCANCODE_RETURN, KMOD_RALT);
    EXPECT_FALSE(fills_screen());
    SDL_Quit();
}
