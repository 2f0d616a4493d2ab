// The program's window. Only the main thread changes it.
#pragma once

#include <string>

#include <SDL.h>

namespace dravik {

// Ends the program with a message when there is no display.
void start_video();
inline SDL_Window* window = nullptr;
void create_window(int width, int height);
void adopt_window(const void* handle);

// Full screen or not, as the settings say.
void update_window_mode();

// In a message box, which it waits for. Where the desktop has none, the menus show it with their next picture.
void show_error(const std::string& text, const char* title);

}
