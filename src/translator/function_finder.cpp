#include "translator/function_finder.h"

#include "translator/jump_tables.h"

#include <algorithm>

namespace N64Zarn {

using enum Operation;

namespace {

class FunctionFinder {
    const u32 address, size;
    std::vector<Instruction> instructions;
    std::vector<JumpTable> tables;  // in the order of their jumps
    std::set<u32> starts;

    const Instruction& at(u32 place) const { return instructions[(place - address) / 4]; }

    void find_tables(std::span<const u8> rom, u32 offset)
    {
        tables = *find_jump_tables(instructions, address, true);
        for (JumpTable& table : tables) read_entries(table, tables, rom, offset - address, address, address + size);
    }

    // The end of what can be reached from a start, with the last delay slot. Jumps forward to where nothing else leads go to
    // another function.
    u32 find_end(u32 start, u32 limit) const
    {
        u32 end = start;
        std::vector<u32> open{start}, jumps;
        std::set<u32> seen;
        while (!open.empty()) {
            u32 place = open.back();
            open.pop_back();
            while (place >= start && place < limit && seen.insert(place).second) {
                const Instruction& in = at(place);
                const u32 next = place + (in.has_delay_slot() ? 8 : 4);
                end = std::max(end, next);
                if (in.operation == Jump) jumps.push_back(in.target(place));
                if (in.is_branch()) open.push_back(in.target(place));
                if (in.operation == JumpRegister) add_cases(place, open);
                if (in.is_always() || in.operation == JumpRegister || in.operation == Break || in.operation == Unknown) break;
                place = next;
            }
            if (!open.empty()) continue;
            const auto inside = std::ranges::partition(jumps, [end](u32 target) { return target >= end; });
            open.assign(inside.begin(), inside.end());
            jumps.erase(inside.begin(), inside.end());
        }
        return std::min(end, limit);
    }

    void add_cases(u32 jump, std::vector<u32>& open) const
    {
        const auto table = std::ranges::lower_bound(tables, jump, {}, &JumpTable::jump_address);
        if (table == tables.end() || table->jump_address != jump) return;
        open.insert(open.end(), table->entries.begin(), table->entries.end());
    }

public:
    FunctionFinder(std::span<const u8> rom, u32 offset, u32 address, u32 size, std::set<u32> known)
        : address(address), size(size), starts(std::move(known))
    {
        for (u32 i = 0; i < size; i += 4) {
            const Instruction& in = instructions.emplace_back(decode(read_word(rom, offset + i)));
            if (in.operation == Call) starts.insert(in.target(address + i));
        }
        find_tables(rom, offset);
    }

    std::vector<FoundFunction> find_all() const
    {
        std::vector<FoundFunction> functions;
        for (u32 place = address; place < address + size;) {
            if (at(place).operation == Nothing) {
                place += 4;
                continue;
            }
            const auto next = starts.upper_bound(place);
            const u32 end = find_end(place, std::min(next == starts.end() ? ~0u : *next, address + size));
            functions.push_back({place, end - place});
            place = end;
        }
        return functions;
    }
};

}

std::vector<FoundFunction> find_functions(std::span<const u8> rom, u32 offset, u32 address, u32 size, std::set<u32> starts)
{
    return FunctionFinder(rom, offset, address, size, std::move(starts)).find_all();
}

}
