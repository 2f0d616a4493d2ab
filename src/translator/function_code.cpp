#include "translator/function_code.h"

#include "guest/control_registers.h"
#include "guest/table.h"

#include <algorithm>
#include <set>
#include <utility>

namespace N64Zarn {

using namespace asmjit;
using enum Operation;
using x86::CondCode;

// A loop with calls that has run so often may be waiting for another thread. From then on it lets others run now and then.
constexpr s32 patience = 1 << 24, patience_afterwards = 1 << 16;

static void report_long_loop(u32 function)
{
    static std::set<u32> reported;  // only one game thread runs at a time
    if (reported.insert(function).second) std::fprintf(stderr, "The function at 0x%08X loops very long\n", function);
}

FunctionCode::FunctionCode(Assembly& assembly, const TranslationContext& context, std::size_t index, const Flow& flow)
    : assembly(assembly),
      inputs(assembly.inputs),
      context(context),
      function(context.functions[index]),
      function_index(index),
      flow(flow),
      code(assembly.holder, flow),
      faults(assembly, code, function.name, context.use_lookup_for_all_calls),
      callees(assembly, context, function, code, faults)
{}

// Calls.

void FunctionCode::pass_memory_and_registers()
{
    code.mov(x86::rdi, memory_register);
    code.sub(x86::rdi, s32(guest::memory_start));
    code.mov(x86::rsi, context_register);
}

void FunctionCode::call_host(HostFunction* callee)
{
    code.flush();
    pass_memory_and_registers();
    code.call(imm(callee));
}

void FunctionCode::call_address(u32 target, const RelocationInfo* relocation)
{
    code.flush();
    const Operand callee = callees.find(target, relocation);
    pass_memory_and_registers();
    code.emit(x86::Inst::kIdCall, callee);
}

void FunctionCode::run_hook(const std::unordered_map<u64, u64>& hooks)
{
    const auto hook = hooks.find(function_index);
    if (hook == hooks.end()) return;
    code.flush();
    code.mov(rdx, hook->second);
    pass_memory_and_registers();
    code.call(imm(inputs.run_hook));
}

// The other function takes the place of this one, so that a loop across two doesn't eat the stack.
void FunctionCode::leave_for(const Operand& callee)
{
    pass_memory_and_registers();
    if (inputs.return_hooks.contains(function_index)) {
        code.emit(x86::Inst::kIdCall, callee);
        return leave();
    }
    leave_frame(code);
    code.emit(x86::Inst::kIdJmp, callee);
}

void FunctionCode::leave()
{
    code.flush();
    run_hook(inputs.return_hooks);
    leave_frame(code);
    code.ret();
}

// Single instructions.

// Whether the instruction has half of an address that is only known when the code runs.
bool FunctionCode::is_relocated(const Instruction& in) const
{
    if (!in.relocation) return false;
    const u16 section = in.relocation->target_section;
    return in.relocation->is_reference_symbol || (section < context.sections.size() && context.sections[section].relocatable);
}

const s32* FunctionCode::section_address(const RelocationInfo& relocation) const
{
    const auto moved = context.bss_to_data_section.find(relocation.target_section);
    const u32 section = moved == context.bss_to_data_section.end() ? relocation.target_section : moved->second;
    const auto addresses = relocation.is_reference_symbol ? inputs.reference_section_addresses : inputs.local_section_addresses;
    return section < addresses.size() ? &addresses[section] : nullptr;
}

void FunctionCode::run_relocated(const Instruction& in)
{
    const bool is_high = in.operation == LoadUpper;
    const bool takes_low = (in.operation == Add && in.has_immediate) || (in.operation >= Load && in.operation <= StoreRight);
    const s32* const section = section_address(*in.relocation);
    const RelocationType wanted = is_high ? RelocationType::High : takes_low ? RelocationType::Low : RelocationType::None;
    if (!section || in.relocation->type != wanted) return faults.refuse_relocation(in);

    code.mov(rcx, imm(section));
    code.mov(x86::ecx, x86::ptr(rcx));
    code.add(x86::ecx, in.relocation->target_section_offset);
    if (is_high) {
        code.add(x86::ecx, 0x8000);  // the lower half will be added with its sign
        code.and_(x86::ecx, s32(0xFFFF0000));
        return code.write(in.output, rcx);
    }
    code.movsx(x86::ecx, x86::cx);
    code.add(x86::ecx, code.word(in.first, rax).r32());
    Instruction complete = in;
    complete.first = passing_value;
    complete.immediate = 0;
    if (in.operation == Add) write_integer_instruction(code, complete);
    else write_memory_instruction(code, complete);
}

void FunctionCode::access_control(const Instruction& in)
{
    const u32 number = in.word >> 11 & 31;
    const bool is_status = in.operation <= WriteStatus;
    if (is_status && number != 12) return faults.refuse(print("Unhandled cop0 register in %s: %u", in.name, number));
    if (!is_status && number != 31) return faults.refuse(print("Invalid FP control register for %s: %u", in.name, number));

    const x86::Gp given = code.value(in.first, rcx);
    code.flush();
    code.mov(x86::edi, given.r32());
    if (is_status) {
        code.mov(x86::esi, x86::edi);
        code.mov(x86::rdi, context_register);
    }
    switch (in.operation) {
    case ReadStatus: code.call(imm(cop0_status_read)); break;
    case WriteStatus: code.call(imm(cop0_status_write)); break;
    case ReadFloatControl: code.call(imm(guest::read_float_control)); break;
    default: code.call(imm(guest::write_float_control));
    }
    code.write(in.output, rax);
}

void FunctionCode::run(const Instruction& in)
{
    if (in.is_hooked) call_host(inputs.instruction_hooks.at(address_of(in)));
    if (in.output == 0 && in.operation >= Add && in.operation < Store) return;
    if (is_relocated(in)) return run_relocated(in);
    if (in.operation == Unknown) return faults.refuse(print("Unhandled instruction: %s", in.name));
    if (in.operation == Nothing) return;
    if (in.operation <= DivideUnsigned) return write_integer_instruction(code, in);
    if (in.operation <= StoreRight) return write_memory_instruction(code, in);
    if (in.operation <= NeverFloat) return write_float_instruction(code, in);
    if (in.operation <= WriteFloatControl) return access_control(in);
    if (in.operation == SystemCall)
        return faults.end(print("%s made a system call at 0x%08X", function.name.c_str(), address_of(in)));
    code.mov(x86::edi, address_of(in));
    code.call(imm(guest::do_break));
}

// From block to block.

Places FunctionCode::to_store(s32 to) const
{
    const Block& block = block_at(to);
    const bool changes_loop = &flow.allocations[block.loop] != code.allocation;
    return changes_loop ? code.held.dirty : code.held.dirty & ~block.dirty & block.live;
}

Places FunctionCode::to_load(s32 to) const
{
    const Block& block = block_at(to);
    const bool changes_loop = &flow.allocations[block.loop] != code.allocation;
    return changes_loop ? block.held : block.held & ~code.held.valid;
}

Block::Wait FunctionCode::wait_before(s32 from, s32 to) const
{
    return to <= from && inputs.yield ? block_at(from).wait : Block::Wait::No;
}

void FunctionCode::wait_perhaps()
{
    const Label goes_on = code.newLabel();
    const x86::Mem left = x86::dword_ptr(x86::rsp, frame_patience);
    code.dec(left);
    code.jnz(goes_on);
    const RegisterCode::Held before = code.held;
    code.flush();
    code.mov(left, patience_afterwards);
    code.mov(x86::edi, flow.address);
    code.call(imm(report_long_loop));
    call_host(inputs.yield);
    code.load(before.valid);
    code.held = before;
    code.bind(goes_on);
}

// Brings the registers into the state in which a block begins.
void FunctionCode::suit(s32 from, s32 to)
{
    const Block::Wait wait = wait_before(from, to);
    if (wait == Block::Wait::Yes) call_host(inputs.yield);
    if (wait == Block::Wait::Perhaps) wait_perhaps();
    const Places loaded = to_load(to);
    code.store(to_store(to));
    code.allocation = &flow.allocations[block_at(to).loop];
    code.reload(loaded);
}

Label FunctionCode::way_to(s32 to)
{
    if (!to_store(to) && !to_load(to) && wait_before(current, to) == Block::Wait::No) return labels[std::size_t(to)];
    detours.push_back({code.newLabel(), current, to, code.allocation, code.held});
    return detours.back().label;
}

void FunctionCode::go_on(s32 to)
{
    suit(current, to);
    if (to != current + 1) code.jmp(labels[std::size_t(to)]);
}

// Instructions with delay slots.

void FunctionCode::run_slot(const Instruction* slot)
{
    if (!slot) return;
    if (slot->has_delay_slot()) return faults.refuse(print("Unhandled instruction: %s", slot->name));
    run(*slot);
}

static bool changes(const Instruction* slot, u8 reg) { return slot && reg != 0 && slot->output == reg; }

// The branch decides before its delay slot runs.
CondCode FunctionCode::compare_around(const Instruction& in, const Instruction* slot)
{
    constexpr CondCode codes[] = {CondCode::kE, CondCode::kNE, CondCode::kL, CondCode::kLE, CondCode::kG, CondCode::kGE};
    const CondCode condition = codes[u32(in.operation) - u32(BranchEqual)];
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
    s32 jumps = block_at(current).taken;
    if (jumps == current + 1) {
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
    if (in.first == return_address) {
        run_slot(slot);
        return leave();
    }
    const x86::Gp target = read_around(in.first, slot);
    if (const JumpTable* table = flow.table_at(address_of(in))) return jump_through(*table, target);
    code.flush();
    code.mov(x86::edx, target.r32());
    leave_for(imm(zarn::overlays::call_function));
}

// The console's table holds addresses of the console; one in the code leads from them to native ones.
void FunctionCode::jump_through(const JumpTable& table, const x86::Gp& target)
{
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
    Switch& made =
        switches.emplace_back(Switch{code.newLabel(), outside, table, std::vector<Label>((highest - lowest) / 4 + 1, outside)});
    for (std::size_t i = 0; i < table.entries.size(); ++i) {
        Label& label = made.targets[(table.entries[i] - lowest) / 4];
        if (label == outside) label = way_to(block_at(current).cases[i]);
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
    if (in.is_hooked) call_host(inputs.instruction_hooks.at(address_of(in)));
    if (in.links) return branch_and_link(in, slot);
    if (in.operation == JumpRegister) return jump_to_register(in, slot);
    if (in.operation == CallRegister) return call_register(in, slot);
    if (!in.is_always() && in.is_branch()) return branch(in, slot);

    if (in.is_always() && target == address_of(in)) call_host(inputs.pause_thread);
    run_slot(slot);
    if (in.operation == Call) call_address(target, in.relocation);
}

// The whole.

void FunctionCode::write_block(const Block& block)
{
    code.bind(labels[std::size_t(current)]);
    code.allocation = &flow.allocations[block.loop];
    code.held = {block.held, block.dirty};
    if (block.first == block.end) return write_exit(block);
    next = block.next;
    for (u32 i = block.first; i < block.end; ++i) {
        if (block.is_slot) run_slot(&flow.instructions[i]);
        else if (!flow.instructions[i].has_delay_slot()) run(flow.instructions[i]);
        else run_with_slot(i++);
    }
    if (next >= 0) go_on(next);
}

void FunctionCode::write_exit(const Block& block)
{
    const bool is_reference = block.exit_relocation && block.exit_relocation->is_reference_symbol;
    const bool is_known = is_reference || !callees.find_functions(block.exit, block.exit_relocation).empty();
    if (context.use_lookup_for_all_calls || is_known) {
        code.flush();
        return leave_for(callees.find(block.exit, block.exit_relocation));
    }
    if (block.exit == function.end()) return faults.end(function.name + " ran past its end");
    const auto leads_there = [&](const Instruction& in) {
        return (in.is_branch() || in.operation == Jump) && in.target(address_of(in)) == block.exit;
    };
    const Instruction& jump = *std::ranges::find_if(flow.instructions, leads_there);
    faults.refuse(print("Unhandled branch in %s at 0x%08X to 0x%08X", function.name.c_str(), address_of(jump), block.exit));
}

void FunctionCode::write_detours()
{
    for (const Detour& detour : detours) {
        code.bind(detour.label);
        code.allocation = detour.allocation;
        code.held = detour.held;
        suit(detour.from, detour.to);
        code.jmp(labels[std::size_t(detour.to)]);
    }
}

void FunctionCode::write_switches()
{
    for (const Switch& made : switches) {
        code.bind(made.outside);
        code.lea(x86::rdi, x86::ptr(faults.text(function.name)));
        code.mov(x86::esi, made.table.jump_address);
        code.mov(x86::edx, made.table.address);
        code.call(imm(guest::switch_error));
        code.align(AlignMode::kData, 4);
        code.bind(made.label);
        for (const Label& target : made.targets) code.embedLabelDelta(target, made.label, 4);
    }
}

void FunctionCode::write()
{
    code.bind(assembly.label_of(function_index));
    if (function.stubbed) return void(code.ret());
    enter_frame(code);
    code.mov(context_register, x86::rsi);
    code.lea(memory_register, x86::ptr(x86::rdi, s32(guest::memory_start)));
    const auto may_wait = [](const Block& block) { return block.wait == Block::Wait::Perhaps; };
    if (std::ranges::any_of(flow.blocks, may_wait)) code.mov(x86::dword_ptr(x86::rsp, frame_patience), patience);
    run_hook(inputs.entry_hooks);

    for (std::size_t i = 0; i < flow.blocks.size(); ++i) labels.push_back(code.newLabel());
    suit(-1, 0);
    for (; current < s32(flow.blocks.size()); ++current) write_block(block_at(current));
    write_detours();
    write_switches();
    faults.write_rest();
}

}
