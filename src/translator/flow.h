// How control runs through a function, and which of the console's registers live in the PC's while it does.
#pragma once

#include "translator/jump_tables.h"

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

// Instructions that run one after the other. Delay slots belong to the instruction before them.
struct Block {
    u32 first, end;             // indices of instructions
    u32 loop = 0;               // the number of its allocation
    s32 next = -1, taken = -1;  // blocks where it goes on
    std::vector<s32> cases{};   // the same for each entry of a jump table
    bool is_slot = false;       // only the delay slot of a likely branch, on the way to where that leads

    // Of blocks without instructions: where control leaves the function.
    u32 exit = 0;
    const RelocationInfo* exit_relocation = nullptr;

    // Whether this block jumps back to wait for another thread, or may do so.
    enum class Wait : u8 { No, Yes, Perhaps } wait = Wait::No;

    Places held = 0;   // where values stand when it begins
    Places dirty = 0;  // of these, those that memory may not have yet
    Places live = 0;   // what is read before it is written again
};

struct Flow {
    std::vector<Instruction> instructions;
    u32 address;
    bool works_on_words;  // no instruction sees more than 32 bits of a general register
    std::vector<JumpTable> tables;
    std::vector<Block> blocks;  // control goes backwards only to the heads of loops
    std::vector<Allocation> allocations;

    const JumpTable* table_at(u32 jump_address) const;
    const Instruction* slot_of(u32 index) const;  // null where the function ends without one
};

Flow analyze_flow(std::vector<Instruction> instructions, u32 address, std::vector<JumpTable> tables);

}
