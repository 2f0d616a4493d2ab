#include "translator/function_finder.h"

#include "translator/jump_tables.h"

#include <cstdio>

namespace N64Zarn {

// Code may begin with instructions that do nothing. More zeros than these are a place that the cartridge leaves empty.
constexpr u32 most_leading_zeros = 16;

FunctionFinder::FunctionFinder(const TranslationContext& context, u16 section_index, std::set<u32> declared)
    : context(context), section_index(section_index), declared(declared), starts(std::move(declared))
{
    for (u32 address = section().ram_address; address - section().ram_address < section().size; address += 4) {
        const Instruction in = decode(read_word(context.rom, rom_of(address)));
        if (in.operation == Operation::Call) starts.insert(in.target(address));
    }
}

// The section's end counts as one of them.
u32 FunctionFinder::next_of(const std::set<u32>& addresses, u32 address) const
{
    const auto next = addresses.upper_bound(address);
    const u32 end = section().ram_address + section().size;
    return next == addresses.end() ? end : std::min(*next, end);
}

bool FunctionFinder::is_code(u32 address) const
{
    if (address % 4 != 0 || address - section().ram_address >= section().size) return false;
    const u32 end = std::min(next_of(declared, address), address + 4 * (most_leading_zeros + 1));
    for (; address < end; address += 4)
        if (read_word(context.rom, rom_of(address)) != 0) return true;
    return false;
}

std::optional<FunctionInfo> FunctionFinder::function_at(u32 address) const
{
    if (!is_code(address)) return std::nullopt;
    // A delay slot belongs to its jump, also where another function starts with it.
    u32 end = rom_of(next_of(starts, address));
    while (end + 4 <= context.rom.size() && decode(read_word(context.rom, end - 4)).has_delay_slot()) end += 4;

    char name[sizeof "func_80000000"];
    std::snprintf(name, sizeof name, "func_%08X", address);
    const u32 rom = rom_of(address);
    return FunctionInfo{address, rom, copy_words(context.rom, rom, end - rom), name, section_index};
}

}
