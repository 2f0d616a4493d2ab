#include "translator/function_code.h"

#include "base/log.h"
#include "guest/table.h"

#include <algorithm>
#include <utility>

namespace N64Zarn {

using namespace asmjit;
using enum Operation;
using x86::CondCode;

void FunctionCode::run_slot(const Instruction* slot)
{
    if (slot) run(*slot);
}

static bool changes(const Instruction* slot, u8 reg) { return slot && reg != 0 && slot->output == reg; }

static CondCode condition_of(Operation branch)
{
    switch (branch) {
    case BranchEqual: return CondCode::kE;
    case BranchNotEqual: return CondCode::kNE;
    case BranchLess: return CondCode::kL;
    case BranchLessEqual: return CondCode::kLE;
    case BranchGreater: return CondCode::kG;
    default: return CondCode::kGE;
    }
}

// The branch decides before its delay slot runs.
CondCode FunctionCode::compare_around(const Instruction& in, const Instruction* slot)
{
    const CondCode condition = condition_of(in.operation);
    if (!changes(slot, in.first) && !changes(slot, in.second)) {
        run_slot(slot);
        compare_integers(code, in);
        return condition;
    }
    const x86::Mem decision = x86::byte_ptr(x86::rsp, frame_saved);
    compare_integers(code, in);
    code.set(condition, decision);
    run_slot(slot);
    code.cmp(decision, 0);
    return CondCode::kNE;
}

x86::Gp FunctionCode::read_around(u8 reg, const Instruction* slot)
{
    if (!changes(slot, reg)) {
        run_slot(slot);
        return code.word(reg, rcx);
    }
    const x86::Mem saved = x86::dword_ptr(x86::rsp, frame_saved);
    code.mov(saved, code.word(reg, rcx).r32());
    run_slot(slot);
    code.mov(x86::ecx, saved);
    return rcx;
}

void FunctionCode::branch(const Instruction& in, const Instruction* slot)
{
    if (is_relocated(in)) faults.refuse_relocation(in);
    CondCode condition = compare_around(in, in.likely ? nullptr : slot);
    s32 jumps = flow.block_at(current).taken;
    if (jumps == following) {
        std::swap(jumps, next);
        condition = x86::negateCond(condition);
    }
    code.j(condition, way_to(jumps));
}

void FunctionCode::branch_and_link(const Instruction& in, const Instruction* slot)
{
    const Label goes_on = code.newLabel();
    const CondCode condition = compare_around(in, in.likely ? nullptr : slot);
    code.flush();
    code.j(x86::negateCond(condition), goes_on);
    if (in.likely) run_slot(slot);
    call_address(in.target(address_of(in)), in.relocation);
    code.bind(goes_on);
}

void FunctionCode::call_register(const Instruction& in, const Instruction* slot)
{
    if (const u32 link = in.word >> 11 & 31; link != return_address)
        return faults.refuse(print("Invalid return address reg for jalr: f%u", link));
    const x86::Gp target = read_around(in.first, slot);
    code.flush();
    code.mov(x86::edx, target.r32());
    pass_memory_and_registers();
    code.call(imm(zarn::overlays::call_function));
}

void FunctionCode::jump_to_register(const Instruction& in, const Instruction* slot)
{
    if (in.is_return()) {
        run_slot(slot);
        return leave();
    }
    const x86::Gp target = read_around(in.first, slot);
    if (const JumpTable* table = flow.table_at(address_of(in))) return jump_through(*table, target);
    if (is_mod()) base::log("[Info] Indirect tail call in %s", function.name.c_str());
    code.mov(x86::edx, target.r32());
    leave_by_lookup();
}

// The console's table holds addresses of the console; one in the code leads from them to native ones.
void FunctionCode::jump_through(const JumpTable& table, const x86::Gp& target)
{
    code.mov(x86::edx, target.r32());
    if (target != rcx) code.mov(x86::ecx, target.r32());
    if (const SectionInfo& section = context.sections[function.section_index]; section.relocatable) {
        if (function.section_index >= inputs.local_section_addresses.size())
            return faults.refuse(print("The section of %s has no address", function.name.c_str()));
        code.mov(rax, imm(&inputs.local_section_addresses[function.section_index]));
        code.sub(x86::ecx, x86::ptr(rax));
        code.add(x86::ecx, s32(section.ram_address));
    }
    const auto [lowest, highest] = std::ranges::minmax(table.entries);
    const Label outside = code.newLabel();
    Switch& made = switches.emplace_back(
        Switch{code.newLabel(), outside, table, std::vector<Label>((highest - lowest) / 4 + 1, outside), code.state()});
    for (std::size_t i = 0; i < table.entries.size(); ++i) {
        Label& label = made.targets[(table.entries[i] - lowest) / 4];
        if (label == outside) label = way_to(flow.block_at(current).cases[i]);
    }
    code.sub(x86::ecx, s32(lowest));
    code.ror(x86::ecx, 2);  // an odd address becomes a large number
    code.cmp(x86::ecx, s32(made.targets.size()));
    code.jae(outside);
    code.lea(rax, x86::ptr(made.label));
    code.movsxd(rcx, x86::dword_ptr(rax, rcx, 2));
    code.add(rax, rcx);
    code.jmp(rax);
}

void FunctionCode::run_with_slot(u32 index)
{
    const Instruction& in = flow.instructions[index];
    const Instruction* const slot = flow.slot_of(index);
    const u32 target = in.target(address_of(in));
    if (in.links) return branch_and_link(in, slot);
    if (in.operation == JumpRegister) return jump_to_register(in, slot);
    if (in.operation == CallRegister) return call_register(in, slot);
    if (!in.is_always() && in.is_branch()) return branch(in, slot);

    if (in.is_always() && target == address_of(in)) call_host(inputs.pause_thread);
    run_slot(slot);
    if (in.operation == Call) call_address(target, in.relocation);
}

}
