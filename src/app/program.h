// The program from its start to its end.
#pragma once

#include <string>
#include <vector>

namespace dravik {

[[noreturn]] void run_program(const std::vector<std::string>& arguments);

}
