// How control runs through a function: one walk from its first instruction finds all that belongs to it.
#pragma once

#include "translator/jump_tables.h"

namespace N64Zarn {

// Instructions that run one after the other. Delay slots belong to the instruction before them.
struct Block {
    u32 first, end;             // indices of instructions
    s32 next = -1, taken = -1;  // blocks where it goes on
    std::vector<s32> cases{};   // the same for each entry of a jump table
    bool is_slot = false;       // only the delay slot of a likely branch, on the way to where that leads
    bool jumps_away = false;    // may go on in another function

    // Of blocks without instructions: where control leaves the function, and by which jump. None when it runs off the end.
    u32 exit = 0;
    const Instruction* exit_jump = nullptr;

    void for_each_successor(const auto& action) const
    {
        if (next >= 0) action(next);
        if (taken >= 0) action(taken);
        for (const s32 block : cases) action(block);
    }
};

struct Flow {
    std::vector<Instruction> instructions;  // those that can't be reached do nothing
    u32 address;
    std::vector<JumpTable> tables;
    std::vector<Block> blocks;  // in the order of their addresses, then the exits

    const Block& block_at(s32 number) const { return blocks[std::size_t(number)]; }
    const JumpTable* table_at(u32 jump_address) const;
    const Instruction* slot_of(u32 index) const;                    // null where the function ends without one
    std::span<const Instruction> run_by(const Block& block) const;  // with the delay slot of its last instruction
};

Flow find_blocks(std::vector<Instruction> instructions, u32 address, std::vector<JumpTable> tables);

}
