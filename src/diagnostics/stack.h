// The calls that a thread stands in.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include <ucontext.h>

namespace dravik {

struct Stack {
    std::array<std::uintptr_t, 64> addresses;  // where the thread is, then where each call returns to
    std::size_t depth = 0;

    std::span<const std::uintptr_t> frames() const { return {addresses.data(), depth}; }
};

// In a signal's handler: the stack of the code that the signal has interrupted. It takes no lock of the C library.
Stack interrupted_stack(const ucontext_t& context);

// A stack may be damaged, or a function just building its frame. So the handler of faults calls this first: if the fault came
// from following a stack, that ends with what it has found, and this doesn't return.
void leave_broken_stack();

}
