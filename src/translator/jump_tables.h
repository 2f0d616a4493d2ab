// Finds the tables that compiled `switch` statements jump through.
#pragma once

#include "translator/instruction.h"
#include "translator/symbols.h"

#include <optional>
#include <span>

namespace N64Zarn {

struct JumpTable {
    u32 address;               // ~0 when it isn't known
    u32 jump_address;          // of the instruction that jumps
    std::vector<u32> entries;  // addresses inside the function
};

// Follows, in one pass over the instructions, how addresses of tables are put together. The entries are still to be read.
// A stack offset that can't be followed is an error in a mod's code, and in the game's own just a value unknown.
std::optional<std::vector<JumpTable>> find_jump_tables(std::span<const Instruction> instructions, u32 address,
                                                       CodeOrigin origin);

// A table ends where the next one begins or at the first word that is no address of the function. One without entries is left
// out, and its jump leads out of the function. But a mod's compiler may keep a table's address in a register over ways that one
// pass can't follow: then the jump may lead to any address of its function that the image holds.
void read_tables(std::vector<JumpTable>& tables, const TranslationContext& context, const FunctionInfo& function);

u32 read_word(std::span<const u8> rom, std::size_t offset);

}
