#include "translator/live_generator.h"

#include "base/log.h"
#include "translator/code_names.h"
#include "translator/function_code.h"

#include <algorithm>
#include <ranges>

namespace N64Zarn {

using namespace asmjit;

static HostFunction* function_at(const u8* code, u64 offset)
{
    return reinterpret_cast<HostFunction*>(reinterpret_cast<std::uintptr_t>(code) + offset);
}

LiveGenerator::LiveGenerator(std::size_t function_count, LiveGeneratorInputs inputs)
    : assembly(std::make_unique<Assembly>(function_count, std::move(inputs)))
{}
LiveGenerator::~LiveGenerator() = default;

static std::vector<Instruction> decode_all(const TranslationContext& context, const FunctionInfo& function)
{
    constexpr u32 jr_ra = 0x03E00008, nop = 0;
    if (function.stubbed) return {decode(jr_ra), decode(nop)};
    const auto& relocations = context.sections[function.section_index].relocations;
    std::vector<Instruction> instructions;
    instructions.reserve(function.words.size());
    for (u32 address = function.address; const u32 word : function.words) {
        Instruction& in = instructions.emplace_back(decode(__builtin_bswap32(word)));
        const auto relocation = std::ranges::lower_bound(relocations, address, {}, &RelocationInfo::address);
        if (relocation != relocations.end() && relocation->address == address) in.relocation = &*relocation;
        address += 4;
    }
    return instructions;
}

bool translate_function_live(LiveGenerator& generator, const TranslationContext& context, std::size_t index)
{
    Assembly& assembly = *generator.assembly;
    const FunctionInfo& function = context.functions[index];
    std::vector<Instruction> instructions = decode_all(context, function);
    auto tables = find_jump_tables(instructions, function.address, context.origin);
    if (!tables) {
        base::log("Failed to analyze %s", function.name.c_str());
        assembly.failed = true;
        return false;
    }
    read_tables(*tables, context, function);
    const Flow flow = find_blocks(std::move(instructions), function.address, std::move(*tables));
    assembly.names.emplace_back(assembly.holder.codeSize(), function.name);
    FunctionCode(assembly, context, index, flow).write();
    if (assembly.failed) base::log("Failed to translate %s", function.name.c_str());
    return !assembly.failed;
}

LiveGeneratorOutput LiveGenerator::finish()
{
    LiveGeneratorOutput output;
    Assembly& made = *assembly;
    const auto is_placed = [&](const Label& label) { return made.holder.isLabelBound(label); };
    for (const Label& function : made.functions)
        if (function.isValid() && !is_placed(function)) made.failed = true;  // called, but never translated
    if (!made.failed) output.code = place_code(made.holder);
    if (!output.code) return output;

    const auto final_place = [&](const Label& label) {
        return function_at(output.code.get(), made.holder.labelOffsetFromBase(label));
    };
    for (const Label& function : made.functions)
        output.functions.push_back(function.isValid() ? final_place(function) : nullptr);
    for (const auto& [target, label] : made.unbound) *target = final_place(label);
    output.targets = std::move(made.targets);
    output.reference_calls = std::move(made.reference_calls);
    output.import_calls = std::move(made.import_calls);
    output.code_size = made.holder.codeSize();
    auto end = reinterpret_cast<std::uintptr_t>(output.code.get()) + output.code_size;
    for (const auto& [offset, name] : made.names | std::views::reverse) {
        const auto start = reinterpret_cast<std::uintptr_t>(output.code.get()) + offset;
        output.names.push_back(name_code({start, std::exchange(end, start), name}));
    }
    output.good = true;
    return output;
}

BoundCallStub::BoundCallStub(void (*target)(u8*, zarn_context*, u64), u64 value)
{
    Assembly made(0, {});
    x86::Assembler writer(&made.holder);
    writer.mov(x86::rdx, value);
    writer.mov(x86::rax, imm(target));
    writer.jmp(x86::rax);
    code = place_code(made.holder);
}

HostFunction* BoundCallStub::entry() const { return function_at(code.get(), 0); }

}
