// The program from its start to its end.
#pragma once

#include <string>
#include <vector>

namespace dravik {

// In a window of its own, or in one that is there already: on X11 the handle is its number.
[[noreturn]] void run_program(const std::vector<std::string>& arguments, const void* window_handle = nullptr);

}
