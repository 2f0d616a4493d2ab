// Small routines of the console's library.
#pragma once

#include "guest/routine.h"

namespace miravon {

using namespace guest;

// The console's processor has no such instructions of its own.
extern Routine<u64(u64 a, u64 b)> u64_rem, u64_div;
extern Routine<s64(s64 a, s64 b)> s64_div, s64_mul;
extern Routine<f64(u64 value)> u64_to_double;
extern Routine<f32(u64 value)> u64_to_float;

// Of the two segments that map memory as it is; other addresses stay.
constexpr u32 virtual_to_physical(u32 address)
{
    return address >= 0x80000000 && address < 0xC0000000 ? address & 0x1FFFFFFF : address;
}
extern Routine<u32(u32 address)> osVirtualToPhysical;

}
