#pragma once

#include "guest/memory.h"

namespace Vantor {

// Two words of a display list. The first begins with the command's number.
struct DisplayListCommand {
    u32 w0 = 0, w1 = 0;

    constexpr u32 p0(u32 shift, u32 width) const { return w0 >> shift & ((1u << width) - 1); }
    constexpr u32 p1(u32 shift, u32 width) const { return w1 >> shift & ((1u << width) - 1); }
    constexpr u32 opcode() const { return w0 >> 24; }
};

}
