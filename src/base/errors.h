// What to do when the program can't go on.
#pragma once

#include <atomic>
#include <cstdio>
#include <string>

namespace base {

// Ends the program with a message and status 1.
[[noreturn, gnu::format(printf, 1, 2)]] void fail(const char* format, ...);

// Ends the program at once, with everything printed. Exit handlers don't run: other threads may still use what they destroy.
[[noreturn]] void end_program(int status);

// Tells the player what went wrong, from any thread. The program goes on.
void report_error(const std::string& text);

// Shows such a text in a window, once there is one.
inline std::atomic<void (*)(const std::string& text)> show_error = nullptr;

}
