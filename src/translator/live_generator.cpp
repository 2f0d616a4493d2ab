#include "translator/live_generator.h"

#include "translator/assembly.h"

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

bool LiveGenerator::translate(const TranslationContext& context, std::size_t function_index)
{
    return write_function(*assembly, context, function_index);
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
    output.good = true;
    return output;
}

BoundCallStub::BoundCallStub(void (*target)(u8*, zarn_context*, u64), u64 value)
{
    Assembly made(0, {});
    made.code.mov(x86::rdx, value);
    made.code.mov(x86::rax, imm(target));
    made.code.jmp(x86::rax);
    code = place_code(made.holder);
}

HostFunction* BoundCallStub::entry() const { return function_at(code.get(), 0); }

}
