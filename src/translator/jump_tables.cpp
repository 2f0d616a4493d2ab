#include "translator/jump_tables.h"

#include "base/log.h"

#include <algorithm>
#include <array>
#include <utility>

namespace N64Zarn {

namespace {

// How the value of a register came about.
struct Value {
    bool has_upper = false, has_lower = false, is_indexed = false;
    u32 upper = 0, lower = 0;
    std::optional<u32> table;  // where the value was loaded from
};

}

static Value load(const Value& base, u32 offset)
{
    if (!base.has_upper || !base.is_indexed || (offset != 0 && base.has_lower)) return {};
    Value loaded;
    loaded.table = base.upper + (offset != 0 ? offset : base.lower);
    return loaded;
}

static Value add(const Value& first, const Value& second, const Instruction& in)
{
    if (in.type == Type::Word && in.operation == Operation::Add && first.has_upper != second.has_upper) {
        Value sum = first.has_upper ? first : second;
        sum.is_indexed = true;
        return sum;
    }
    if (in.first == 0) return second;
    if (in.second == 0) return first;
    return {};
}

static void report_stack_offset(const Instruction& in)
{
    const char* const access = in.operation == Operation::Load ? "lw from" : "sw to";
    if (in.immediate % 4 != 0) base::log("Invalid alignment on offset for %s stack: %d", access, in.immediate);
    else base::log("Negative offset for %s stack: %d", access, in.immediate);
}

std::optional<std::vector<JumpTable>> find_jump_tables(std::span<const Instruction> instructions, u32 address,
                                                       CodeOrigin origin)
{
    std::vector<JumpTable> tables;
    std::array<Value, register_count> registers;
    std::vector<Value> stack;
    u32 behind_jump = 0;

    for (const Instruction& in : instructions) {
        if (address == behind_jump && origin == CodeOrigin::Mod) {  // reached from elsewhere, with other values
            registers = {};
            stack.clear();
        }
        if (in.is_always() || in.kind() == Kind::Jump) behind_jump = address + 8;
        const bool is_word_access =
            (in.operation == Operation::Load || in.operation == Operation::Store) && in.type == Type::Word;
        Value result;
        if (is_word_access && in.first == stack_pointer) {
            const std::size_t slot = std::size_t(in.immediate) / 4;
            if (in.immediate % 4 != 0 || in.immediate < 0) {
                if (origin == CodeOrigin::Mod) return report_stack_offset(in), std::nullopt;
            } else {
                stack.resize(std::max(stack.size(), slot + 1));
                if (in.operation == Operation::Load) result = stack[slot];
                else stack[slot] = registers[in.second];
            }
        } else if (in.operation == Operation::Load && in.type == Type::Word) {
            result = load(registers[in.first], u32(in.immediate));
        } else if (in.operation == Operation::LoadUpper) {
            result.has_upper = true;
            result.upper = in.word << 16;
        } else if (in.operation == Operation::Add && in.has_immediate && in.type == Type::Word) {
            result = registers[in.first];
            result.lower = u32(in.immediate);
            if (std::exchange(result.has_lower, true)) result = {};
        } else if (!in.has_immediate && (in.operation == Operation::Add || in.operation == Operation::Or)) {
            result = add(registers[in.first], registers[in.second], in);
        } else if (in.operation == Operation::JumpRegister && !in.is_return()) {
            const auto& table = registers[in.first].table;
            if (table || origin == CodeOrigin::Mod) tables.push_back({table.value_or(~0u), address, {}});
        }
        if (in.output != 0) registers[in.output] = result;
        address += 4;
    }
    return tables;
}

u32 read_word(std::span<const u8> rom, std::size_t offset)
{
    return u32(rom[offset] << 24 | rom[offset + 1] << 16 | rom[offset + 2] << 8 | rom[offset + 3]);
}

static void read_entries(JumpTable& table, std::span<const JumpTable> all, std::span<const u8> rom, u32 rom_distance,
                         const FunctionInfo& function)
{
    u32 end = ~0u;
    for (const JumpTable& other : all)
        if (other.address > table.address) end = std::min(end, other.address);
    for (u32 address = table.address; address < end; address += 4) {
        const std::size_t offset = address + rom_distance;
        if (offset + 4 > rom.size()) return;
        const u32 entry = read_word(rom, offset);
        if (entry < function.address || entry > function.end() || entry % 4 != 0) return;
        if (entry < function.end()) table.entries.push_back(entry);  // impossible cases lead to the end
    }
}

static std::vector<u32> find_all_entries(std::span<const u8> rom, const FunctionInfo& function)
{
    std::vector<u32> entries;
    const u32 start = function.address, size = function.end() - start;
    for (std::size_t offset = 0; offset + 4 <= rom.size(); offset += 4) {
        const u32 entry = read_word(rom, offset);
        if (entry - start < size && entry % 4 == 0) entries.push_back(entry);
    }
    return entries;
}

void read_tables(std::vector<JumpTable>& tables, const TranslationContext& context, const FunctionInfo& function)
{
    const SectionInfo* home = &context.sections[function.section_index];
    const auto lies_in = [](const SectionInfo& section, u32 address) { return address - section.ram_address < section.size; };
    for (JumpTable& table : tables) {
        u32 distance = function.rom_address - function.address;
        if (!lies_in(*home, table.address)) {
            const auto other = std::ranges::find_if(context.sections, [&](const SectionInfo& section) {
                const bool overlaps = lies_in(section, home->ram_address) || lies_in(*home, section.ram_address);
                return !overlaps && lies_in(section, table.address);
            });
            if (other != context.sections.end()) distance = other->rom_address - other->ram_address;
        }
        read_entries(table, tables, context.rom, distance, function);
        if (table.entries.empty() && context.origin == CodeOrigin::Mod) table.entries = find_all_entries(context.rom, function);
    }
    std::erase_if(tables, [](const JumpTable& table) { return table.entries.empty(); });
}

}
