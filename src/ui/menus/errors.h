// Errors that the menus tell the player of.
#pragma once

#include <string>

namespace zarnui {

class Prompt;

// From any thread, also before there are menus. One that is already waiting isn't added again.
void queue_error(const std::string& title, const std::string& text);
void log_and_queue_error(const std::string& title, const std::string& text);

// Once a frame. They come one at a time, and push no question aside.
void show_queued_error(Prompt& prompt);

}
