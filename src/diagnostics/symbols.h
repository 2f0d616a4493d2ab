// Names for addresses in the program's code, its libraries' and the translated.
#pragma once

#include "diagnostics/stack.h"

#include <string>

namespace dravik {

struct Symbol {
    std::string name;       // empty when no function is known to lie there
    std::string module;     // the file that has the address, if any
    std::uintptr_t offset;  // from the function's start, else from the module's
};

Symbol find_symbol(std::uintptr_t address);

// An address within the instruction that a frame is at: a call lies before the address that it returns to.
inline std::uintptr_t instruction_of(const Stack& stack, std::size_t frame) { return stack.addresses[frame] - (frame > 0); }

// A line for each frame in the log, with function, file and line.
void print_stack_trace(const Stack& stack);

// The game's functions among the frames, each behind a blank.
std::string game_functions_of(const Stack& stack);

}
