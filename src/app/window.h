// The program's window. Only the main thread changes it.
#pragma once

#include <functional>
#include <string>

#include <SDL.h>

namespace dravik {

// Ends the program with a message when there is no display.
void start_video();
inline SDL_Window* window = nullptr;
void create_window(int width, int height);
void adopt_window(const void* handle);

// The desktop may end before the program, as at a logout. The thread that notices it calls this, and ends the program.
void save_when_desktop_ends(std::function<void()> save);

// From the taskbar. Whether also from another desktop, the window manager decides.
void bring_back_window();

// Full screen or not, as the settings say.
void update_window_mode();

// In a message box, which it waits for. Where the desktop has none, the menus show it with their next picture.
void show_error(const std::string& text, const char* title);

}
