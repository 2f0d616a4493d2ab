// Which of the console's registers live in the PC's while a function runs.
#pragma once

#include "translator/blocks.h"

#include <array>

namespace N64Zarn {

// Places for registers that live in the PC's own: first the general ones, then the floating-point ones.
constexpr u32 general_places = 10, float_places = 13, place_count = general_places + float_places;
using Places = u32;  // a bit for each

// Which register stands where. Every outermost loop has its own allocation; between two of them all goes through memory.
struct Allocation {
    std::array<s8, register_count> place_of;  // -1 for those that stay in memory
    std::array<u8, place_count> register_in;
    Places used = 0;
    Places wide = 0;  // hold a whole floating-point cell, not only its lower word

    Places bit(u8 reg) const { return place_of[reg] < 0 ? 0 : 1u << place_of[reg]; }
    Places reads(const Instruction& in) const;
    Places writes(const Instruction& in) const;
};

// How the registers stand when a block begins.
struct BlockStart {
    u32 loop = 0;               // the number of its allocation
    Places held = 0;            // where values stand
    Places dirty = 0;           // of these, those that memory may not have yet
    Places live = 0;            // what is read before it is written again
    bool begins_round = false;  // control comes to it backwards
};

struct RegisterPlan {
    bool works_on_words;  // no instruction sees more than 32 bits of a general register
    std::vector<Allocation> allocations;
    std::vector<BlockStart> starts;  // of each block
};

RegisterPlan plan_registers(const Flow& flow);

}
