/*
 * Turns the target of a call into an operand: a label in the same assembly, a function of the
 * host's, or a memory cell that is bound later. Calls to reference symbols go through
 * find_outside, the others are searched by address or left to a lookup at run time. On the way
 * code may be written that loads edx or rax, so both must stay untouched until the call.
 */
#include "translator/callees.h"

#include "base/log.h"
#include "guest/table.h"

namespace N64Zarn {

using namespace asmjit;

std::vector<std::size_t> Callees::find_functions(u32 target, const RelocationInfo* relocation) const
{
    const bool has_section = relocation && relocation->target_section < first_special_section;
    const u16 section = has_section ? relocation->target_section : caller.section_index;
    std::vector<std::size_t> others;
    const auto found = context.functions_by_address.find(target);
    if (found == context.functions_by_address.end()) return others;
    for (const std::size_t i : found->second) {
        const FunctionInfo& function = context.functions[i];
        const bool has_code = !function.words.empty() || function.address >> 24 == 0x8F;
        // A match in the wanted section ends the search and discards candidates found before it.
        if (has_code && function.section_index == section) return {i};
        if (has_code && !context.sections[function.section_index].relocatable) others.push_back(i);
    }
    const SectionInfo* const own = section < context.sections.size() ? &context.sections[section] : nullptr;
    // If the target lies within the wanted section, functions elsewhere at the same address can't
    // be meant. The unsigned difference also rules out targets below it: for a section at
    // 0x80100000 of size 0x1000, 0x80100800 gives 0x800 and clears the list.
    if (own && target - own->ram_address < own->size) others.clear();
    return others;
}

static void report_ambiguous(u32 target, const FunctionInfo& caller)
{
    base::log("[Info] Ambiguous jal target 0x%08X in function %s, falling back to function lookup", target,
              caller.name.c_str());
}

Operand Callees::find(u32 target, const RelocationInfo* relocation)
{
    if (relocation && relocation->is_reference_symbol) return find_outside(*relocation);
    if (context.origin == CodeOrigin::Mod) {
        const std::vector<std::size_t> functions = find_functions(target, relocation);
        if (functions.size() == 1) return assembly.label_of(functions[0]);
        // For a mod, refuse only marks the assembly as failed and returns, so the lookup below is
        // still written.
        if (functions.empty()) faults.refuse(print("No function found for jal target: 0x%08X", target));
        else report_ambiguous(target, caller);
    }
    code.mov(x86::edx, target);
    return imm(zarn::overlays::call_function);
}

Operand Callees::find_outside(const RelocationInfo& relocation)
{
    const auto& [address, offset, symbol, section, type, is_reference_symbol] = relocation;
    if (type != RelocationType::Jump)
        faults.refuse(print("Unsupported reloc type %d on jal instruction in %s", int(type), caller.name.c_str()));
    if (section == event_section) {
        code.mov(x86::edx, symbol + assembly.inputs.base_event_index);
        return imm(assembly.inputs.trigger_event);
    }
    // All calls of one import share a cell, while each reference call below has its own.
    if (section == import_section) return bind_later(assembly.import_calls[symbol], print("import %u", symbol));
    assembly.reference_calls.push_back({{section, offset}, nullptr});
    return bind_later(assembly.reference_calls.back().second, print("section %u, offset 0x%X", section, offset));
}

// The code reads the target where it can still be changed. Until it is bound, a call ends with a message.
Operand Callees::bind_later(HostFunction**& target, const std::string& name)
{
    if (!target) {
        // The cell's address goes into the code. A deque doesn't move its elements when it grows
        // at the end.
        target = &assembly.targets.emplace_back();
        assembly.unbound.emplace_back(target, faults.end_elsewhere(caller.name + " called " + name + ", which is not bound"));
    }
    code.mov(rax, imm(target));
    return x86::ptr(rax, 0, 8);
}

}
