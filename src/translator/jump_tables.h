// Finds the tables that compiled `switch` statements jump through.
#pragma once

#include "translator/instruction.h"
#include "translator/symbols.h"

#include <optional>
#include <span>

namespace N64Zarn {

struct JumpTable {
    u32 address;
    u32 jump_address;          // of the instruction that jumps
    std::vector<u32> entries;  // addresses inside the function
};

// Follows, in one pass over the instructions, how addresses of tables are put together. The entries are still to be read.
// A stack offset that can't be followed is an error in a mod's code, and in the game's own just a value unknown.
std::optional<std::vector<JumpTable>> find_jump_tables(std::span<const Instruction> instructions, u32 address,
                                                       CodeOrigin origin);

// A table ends where the next one begins or at the first word that is no address of the function. False for one without entries;
// in the game's own code it is left out, and its jump leads out of the function.
bool read_tables(std::vector<JumpTable>& tables, const TranslationContext& context, const FunctionInfo& function);

u32 read_word(std::span<const u8> rom, std::size_t offset);

}
