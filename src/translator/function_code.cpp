#include "translator/function_code.h"

#include "base/log.h"
#include "guest/control_registers.h"
#include "guest/interruption.h"
#include "guest/table.h"

#include <algorithm>

namespace N64Zarn {

using namespace asmjit;
using enum Operation;

// The console needs about a millisecond for so many rounds of a loop that only looks and counts.
constexpr s32 rounds_between_waits = 10000;

// A short loop is written several times in a row: looking for an interruption takes as long as one or two of its instructions.
constexpr u32 short_loop = 16;
constexpr int copies_of_short_loops = 4;

FunctionCode::FunctionCode(Assembly& assembly, const TranslationContext& context, std::size_t index, const Flow& flow)
    : assembly(assembly),
      inputs(assembly.inputs),
      context(context),
      function(context.functions[index]),
      function_index(index),
      flow(flow),
      waits(inputs.yield ? find_waits(flow) : Waits()),
      plan(plan_registers(flow)),
      code(assembly.holder, plan),
      faults(assembly, code, function.name, context.origin),
      callees(assembly, context, function, code, faults)
{}

// Calls.

void FunctionCode::pass_memory_and_registers()
{
    code.mov(x86::rdi, memory_register);
    code.sub(x86::rdi, s32(guest::memory_start));
    code.mov(x86::rsi, context_register);
}

void FunctionCode::keep_memory_and_registers()
{
    code.mov(context_register, x86::rsi);
    code.lea(memory_register, x86::ptr(x86::rdi, s32(guest::memory_start)));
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

// The other function takes the place of this one, so that a loop across two doesn't eat the stack.
void FunctionCode::leave_for(const Operand& callee)
{
    pass_memory_and_registers();
    leave_frame(code);
    code.emit(x86::Inst::kIdJmp, callee);
}

void FunctionCode::leave()
{
    code.flush();
    leave_frame(code);
    code.ret();
}

void FunctionCode::run_hook(const std::map<std::size_t, u64>& slots)
{
    const auto slot = slots.find(function_index);
    if (slot == slots.end()) return;
    pass_memory_and_registers();
    code.mov(x86::rdx, slot->second);
    code.call(imm(inputs.run_hook));
}

// The function itself is called between them, so that they run once, whichever way it is left.
void FunctionCode::write_hooks()
{
    if (!inputs.entry_hooks.contains(function_index) && !inputs.return_hooks.contains(function_index)) return;
    const Label body = code.newLabel();
    enter_frame(code);
    keep_memory_and_registers();
    run_hook(inputs.entry_hooks);
    pass_memory_and_registers();
    code.call(body);
    run_hook(inputs.return_hooks);
    leave_frame(code);
    code.ret();
    code.bind(body);
}

// Loops, which may run through several functions.

void FunctionCode::let_others_run()
{
    if (!inputs.let_others_run) return;
    interruptions.push_back({code.newLabel(), code.newLabel(), code.state()});
    code.cmp(x86::byte_ptr(memory_register, guest::interruption_place), 0);
    code.jne(interruptions.back().label);
    code.bind(interruptions.back().end);
}

void FunctionCode::wait(Wait kind)
{
    if (kind == Wait::ForEver) return call_host(inputs.yield);
    const Label goes_on = code.newLabel();
    const x86::Mem rounds = x86::dword_ptr(x86::rsp, frame_rounds);
    code.dec(rounds);
    code.jnz(goes_on);
    const RegisterCode::State before = code.state();
    code.mov(rounds, rounds_between_waits);
    call_host(inputs.yield);
    code.restore(before);
    code.bind(goes_on);
}

// To the address in edx. The lookup returns before the jump, so that no frame of it stays on the stack.
void FunctionCode::leave_by_lookup()
{
    code.flush();
    let_others_run();
    code.mov(x86::edi, x86::edx);
    code.call(imm(zarn::overlays::get_function));
    leave_for(rax);
}

// Single instructions.

// Whether the instruction has half of an address that is only known when the code runs.
bool FunctionCode::is_relocated(const Instruction& in) const
{
    if (!in.relocation || in.relocation->type == RelocationType::None) return false;
    const u16 section = in.relocation->target_section;
    return in.relocation->is_reference_symbol || (section < context.sections.size() && context.sections[section].relocatable);
}

const s32* FunctionCode::section_address(const RelocationInfo& relocation) const
{
    const auto addresses = relocation.is_reference_symbol ? inputs.reference_section_addresses : inputs.local_section_addresses;
    const auto redirected = context.bss_to_data_section.find(relocation.target_section);
    const u16 section = redirected == context.bss_to_data_section.end() ? relocation.target_section : redirected->second;
    return section < addresses.size() ? &addresses[section] : nullptr;
}

void FunctionCode::run_relocated(const Instruction& in)
{
    const bool is_high = in.operation == LoadUpper;
    const bool takes_low = (in.operation == Add && in.has_immediate) || in.is_load() || in.is_store();
    const RelocationType wanted = is_high ? RelocationType::High : takes_low ? RelocationType::Low : RelocationType::None;
    if (in.relocation->type != wanted) return faults.refuse_relocation(in);
    const s32* const section = section_address(*in.relocation);
    if (!section) return faults.end(function.name + " took the address of an imported function or event, which has none");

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
    const bool is_status = in.operation == ReadStatus || in.operation == WriteStatus;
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

void FunctionCode::trap(const Instruction& in)
{
    if (in.operation == SystemCall)
        return faults.end(print("%s made a system call at 0x%08X", function.name.c_str(), address_of(in)));
    code.mov(x86::edi, address_of(in));
    code.call(imm(guest::do_break));
}

void FunctionCode::run(const Instruction& in)
{
    if (in.output == 0 && (in.kind() == Kind::Integer || in.is_load())) return;
    if (is_relocated(in)) return run_relocated(in);
    switch (in.kind()) {
    case Kind::Nothing: return;
    case Kind::Integer:
    case Kind::Product: return write_integer_instruction(code, in);
    case Kind::Load:
    case Kind::Store: return write_memory_instruction(code, in);
    case Kind::Transfer:
    case Kind::Float:
    case Kind::FloatCompare: return write_float_instruction(code, in);
    case Kind::Control: return access_control(in);
    case Kind::Trap: return trap(in);
    case Kind::Branch:  // in a delay slot
    case Kind::Jump:
    case Kind::Call:
    case Kind::Unknown: return faults.refuse_instruction(in);
    }
}

// From block to block.

// Brings the registers into the state in which a block begins.
void FunctionCode::suit(s32 from, s32 to)
{
    if (const auto found = waits.find({from, to}); found != waits.end()) wait(found->second);
    code.suit(start_of(to));
}

Label FunctionCode::way_to(s32 to)
{
    if (code.suits(start_of(to)) && !waits.contains({current, to})) return labels[std::size_t(to)];
    detours.push_back({code.newLabel(), current, to, code.state()});
    return detours.back().label;
}

void FunctionCode::go_on(s32 to)
{
    suit(current, to);
    if (to != following) code.jmp(labels[std::size_t(to)]);
}

// The whole.

void FunctionCode::write_block(const Block& block)
{
    const BlockStart& start = start_of(current);
    code.resume(start);
    if (const Label& label = labels[std::size_t(current)]; !code.code()->isLabelBound(label)) {
        code.bind(label);
        if (start.begins_round) let_others_run();
    }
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
    const Instruction* const jump = block.exit_jump;
    const RelocationInfo* const relocation = jump ? jump->relocation : nullptr;
    const bool is_reference = relocation && relocation->is_reference_symbol;
    if (!is_mod() && !is_reference) {
        code.mov(x86::edx, block.exit);
        return leave_by_lookup();
    }
    const char* const name = function.name.c_str();
    if (!jump) return faults.end(function.name + " ran past its end");
    if (!is_reference && callees.find_functions(block.exit, relocation).empty()) {
        const std::string text = print("Unhandled branch in %s at 0x%08X to 0x%08X", name, address_of(*jump), block.exit);
        const bool may_be_unused = !jump->is_always() && block.exit <= function.end();
        return may_be_unused ? faults.end(text) : faults.refuse(text);
    }
    base::log("%sTail call in %s to 0x%08X", jump->is_always() ? "[Info] " : "", name, block.exit);
    code.flush();
    let_others_run();
    leave_for(callees.find(block.exit, relocation));
}

// A loop of a single block, or of one with the delay slot of its likely branch, may be written several times.
void FunctionCode::write_blocks()
{
    const s32 count = s32(flow.blocks.size());
    for (s32 first = 0, last; first < count; first = last + 1) {
        last = first + 1 < count && flow.block_at(first + 1).is_slot ? first + 1 : first;
        const Block& end = flow.block_at(last);
        const bool is_loop = end.taken == first || (end.is_slot && end.next == first);
        const bool is_short = end.end - flow.block_at(first).first <= short_loop;
        for (int copy = is_loop && is_short ? copies_of_short_loops : 1; copy > 0; --copy)
            for (current = first; current <= last; ++current) {
                following = current == last && copy > 1 ? first : current + 1;
                write_block(flow.block_at(current));
            }
    }
}

void FunctionCode::write_detours()
{
    for (const Detour& detour : detours) {
        code.bind(detour.label);
        code.resume(detour.state);
        suit(detour.from, detour.to);
        code.jmp(labels[std::size_t(detour.to)]);
    }
}

// A table is only guessed, and no more than a short cut: the address in edx may well be right.
void FunctionCode::miss_table(const Switch& made)
{
    const Label is_no_code = code.newLabel();
    const x86::Mem saved = x86::dword_ptr(x86::rsp, frame_saved);
    code.resume(made.state);
    code.flush();
    code.mov(saved, x86::edx);
    code.mov(x86::edi, x86::edx);
    code.call(imm(zarn::overlays::find_routine));
    code.test(rax, rax);
    code.jz(is_no_code);
    code.mov(x86::edx, saved);
    leave_by_lookup();
    code.bind(is_no_code);
    code.lea(x86::rdi, x86::ptr(faults.text(function.name)));
    code.mov(x86::esi, made.table.jump_address);
    code.mov(x86::edx, made.table.address);
    code.call(imm(guest::switch_error));
}

void FunctionCode::write_switches()
{
    for (const Switch& made : switches) {
        code.bind(made.outside);
        miss_table(made);
        code.align(AlignMode::kData, 4);
        code.bind(made.label);
        for (const Label& target : made.targets) code.embedLabelDelta(target, made.label, 4);
    }
}

// A jump that leaves the function has its address in edx.
void FunctionCode::write_interruptions()
{
    const x86::Mem address = x86::dword_ptr(x86::rsp, frame_address);
    for (const auto& [label, end, state] : interruptions) {
        code.bind(label);
        code.resume(state);
        code.mov(address, x86::edx);
        call_host(inputs.let_others_run);
        code.restore(state);
        code.mov(x86::edx, address);
        code.jmp(end);
    }
}

void FunctionCode::trace_entry()
{
    code.lea(x86::rdi, x86::ptr(faults.text(function.name)));
    code.call(imm(+[](const char* name) { base::log("%s", name); }));
}

void FunctionCode::write()
{
    code.bind(assembly.label_of(function_index));
    write_hooks();
    enter_frame(code);
    keep_memory_and_registers();
    if (context.trace_mode) trace_entry();
    if (!waits.empty()) code.mov(x86::dword_ptr(x86::rsp, frame_rounds), rounds_between_waits);

    for (std::size_t i = 0; i < flow.blocks.size(); ++i) labels.push_back(code.newLabel());
    suit(-1, 0);
    write_blocks();
    write_detours();
    write_switches();
    write_interruptions();
    faults.write_rest();
}

}
