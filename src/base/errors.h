// What to do when the program can't go on.
#pragma once

#include "base/format.h"

#include <atomic>
#include <cstdio>
#include <string>

namespace base {

// Ends the program as soon as what was saved is on the disk. A status other than 0 is told with the caller's place.
// Exit handlers don't run: other threads may still use what they destroy.
[[noreturn]] void end_program(int status, std::source_location place = std::source_location::current());

[[noreturn]] void fail_at(std::source_location place, const char* format, ...);

// Ends the program with a message and status 1.
template <class... Values> [[noreturn]] void fail(Format<std::type_identity_t<Values>...> format, Values... values)
{
    fail_at(format.place, format.text, values...);
}

// Tells the player what went wrong, from any thread. The program goes on.
void report_error(const std::string& text);
void report_titled_error(const std::string& text, const char* title);

// Shows such a text in a window, once there is one. Without a title, the window has the program's name.
inline std::atomic<void (*)(const std::string& text, const char* title)> show_error = nullptr;

}
