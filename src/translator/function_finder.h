// Finds where the functions of compiled code begin and end.
#pragma once

#include "guest/memory.h"

#include <set>
#include <span>
#include <vector>

namespace N64Zarn {

struct FoundFunction {
    u32 address, size;
};

// The code stands at an offset of the image and runs at an address; data may follow it. What is called directly is found to be a
// function, and so is all that follows another one's end. Further starts may be known.
std::vector<FoundFunction> find_functions(std::span<const u8> rom, u32 offset, u32 address, u32 size, std::set<u32> starts);

}
