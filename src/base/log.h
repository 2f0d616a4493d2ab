// The program's messages for whoever looks into a problem. What the player must know goes through errors.h.
#pragma once

#include <cstdarg>
#include <string>

namespace base {

// Writes one line to standard error and ends it. Lines of several threads don't mix.
[[gnu::format(printf, 1, 2)]] void log(const char* format, ...);
[[gnu::format(printf, 1, 0)]] void log_values(const char* format, std::va_list values);

// For what would else be said in every frame.
void log_once(const std::string& line);

}
