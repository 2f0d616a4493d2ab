#include "translator/function_code.h"

#include "base/log.h"
#include "guest/control_registers.h"
#include "guest/table.h"

#include <algorithm>
#include <set>

namespace N64Zarn {

using namespace asmjit;
using enum Operation;

// A loop that has run so often may be waiting for another thread. From then on it lets others run now and then.
constexpr s32 patience = 1 << 24, patience_afterwards = 1 << 16;

namespace {

// What goes along when the cartridge's code jumps to another function, which may be only the rest of the same one. It is taken
// over before another game thread can run.
struct Handover {
    u64 registers[3];  // as they lie in the frame
    u32 address;       // where the jump leads
    s32 patience;      // a loop may run through several functions
};

}

static Handover handover;

static void report_long_loop(u32 function)
{
    static std::set<u32> reported;  // only one game thread runs at a time
    if (reported.insert(function).second) base::log("The function at 0x%08X loops very long", function);
}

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

// Loops that run long, and jumps from one piece of the cartridge's code to another.

void FunctionCode::count_round(s32 counter)
{
    const Label goes_on = code.newLabel();
    const x86::Mem left = x86::dword_ptr(x86::rsp, counter);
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

void FunctionCode::take_over()
{
    const auto reads_frame = [](const Instruction& in) { return in.first >= high_product && in.first <= float_condition; };
    const bool jumps_away = std::ranges::any_of(flow.blocks, &Block::jumps_away);
    if (!jumps_away && std::ranges::none_of(flow.instructions, reads_frame)) return;
    code.mov(rax, imm(&handover));
    for (s32 place = frame_high; place <= frame_condition; place += 8) {
        code.mov(rcx, x86::ptr(rax, place - frame_high));
        code.mov(x86::ptr(x86::rsp, place), rcx);
    }
    if (!jumps_away) return;
    const x86::Mem address = x86::dword_ptr(rax, offsetof(Handover, address));
    code.mov(x86::ecx, patience);
    code.cmp(address, s32(flow.address));
    code.cmove(x86::ecx, x86::ptr(rax, offsetof(Handover, patience)));
    code.mov(x86::ptr(x86::rsp, frame_patience), x86::ecx);
    code.mov(address, 0);
}

// The address stands in edx, before and after.
void FunctionCode::hand_over()
{
    if (inputs.yield) {
        code.mov(x86::ptr(x86::rsp, frame_address), x86::edx);
        count_round(frame_patience);
        code.mov(x86::edx, x86::ptr(x86::rsp, frame_address));
    }
    code.mov(rax, imm(&handover));
    for (s32 place = frame_high; place <= frame_condition; place += 8) {
        code.mov(rcx, x86::ptr(x86::rsp, place));
        code.mov(x86::ptr(rax, place - frame_high), rcx);
    }
    code.mov(x86::ptr(rax, offsetof(Handover, address)), x86::edx);
    code.mov(x86::ecx, x86::ptr(x86::rsp, frame_patience));
    code.mov(x86::ptr(rax, offsetof(Handover, patience)), x86::ecx);
}

// To the address in edx. The lookup returns before the jump, so that no frame of it stays on the stack.
void FunctionCode::leave_by_lookup()
{
    code.flush();
    if (!is_mod()) hand_over();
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
    return relocation.target_section < addresses.size() ? &addresses[relocation.target_section] : nullptr;
}

void FunctionCode::run_relocated(const Instruction& in)
{
    const bool is_high = in.operation == LoadUpper;
    const bool takes_low = (in.operation == Add && in.has_immediate) || in.is_load() || in.is_store();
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

Places FunctionCode::to_store(s32 to) const
{
    const BlockStart& start = start_of(to);
    const bool changes_loop = &plan.allocations[start.loop] != code.allocation;
    return changes_loop ? code.held.dirty : code.held.dirty & ~start.dirty & start.live;
}

Places FunctionCode::to_load(s32 to) const
{
    const BlockStart& start = start_of(to);
    const bool changes_loop = &plan.allocations[start.loop] != code.allocation;
    return changes_loop ? start.held : start.held & ~code.held.valid;
}

void FunctionCode::wait(Wait kind)
{
    switch (kind) {
    case Wait::Surely: return call_host(inputs.yield);
    case Wait::Perhaps: return count_round(frame_plain_patience);
    case Wait::PerhapsInCalls:
        // A thread's main loop never ends: the rounds of the short loops inside it must not add up.
        code.mov(x86::dword_ptr(x86::rsp, frame_plain_patience), patience);
        return count_round(frame_patience);
    }
}

// Brings the registers into the state in which a block begins.
void FunctionCode::suit(s32 from, s32 to)
{
    if (const auto found = waits.find({from, to}); found != waits.end()) wait(found->second);
    const Places loaded = to_load(to);
    code.store(to_store(to));
    code.allocation = &plan.allocations[start_of(to).loop];
    code.reload(loaded);
}

Label FunctionCode::way_to(s32 to)
{
    if (!to_store(to) && !to_load(to) && !waits.contains({current, to})) return labels[std::size_t(to)];
    detours.push_back({code.newLabel(), current, to, code.allocation, code.held});
    return detours.back().label;
}

void FunctionCode::go_on(s32 to)
{
    suit(current, to);
    if (to != current + 1) code.jmp(labels[std::size_t(to)]);
}

// The whole.

void FunctionCode::write_block(const Block& block)
{
    code.bind(labels[std::size_t(current)]);
    const BlockStart& start = start_of(current);
    code.allocation = &plan.allocations[start.loop];
    code.held = {start.held, start.dirty};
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
    if (!is_reference && callees.find_functions(block.exit, relocation).empty())
        return faults.refuse(print("Unhandled branch in %s at 0x%08X to 0x%08X", name, address_of(*jump), block.exit));
    base::log("%sTail call in %s to 0x%08X", jump->is_always() ? "[Info] " : "", name, block.exit);
    code.flush();
    leave_for(callees.find(block.exit, relocation));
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

// A table of the cartridge's is only guessed, and no more than a short cut: the address in edx may well be right.
void FunctionCode::miss_table(const Switch& made)
{
    if (!is_mod()) {
        const Label is_no_code = code.newLabel();
        const x86::Mem saved = x86::dword_ptr(x86::rsp, frame_saved);
        code.allocation = made.allocation;
        code.held = made.held;
        code.flush();
        code.mov(saved, x86::edx);
        code.mov(x86::edi, x86::edx);
        code.call(imm(zarn::overlays::find_routine));
        code.test(rax, rax);
        code.jz(is_no_code);
        code.mov(x86::edx, saved);
        leave_by_lookup();
        code.bind(is_no_code);
    }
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

void FunctionCode::write()
{
    code.bind(assembly.label_of(function_index));
    enter_frame(code);
    code.mov(context_register, x86::rsi);
    code.lea(memory_register, x86::ptr(x86::rdi, s32(guest::memory_start)));
    if (!waits.empty())
        for (const s32 counter : {frame_patience, frame_plain_patience}) code.mov(x86::dword_ptr(x86::rsp, counter), patience);
    if (!is_mod()) take_over();

    for (std::size_t i = 0; i < flow.blocks.size(); ++i) labels.push_back(code.newLabel());
    suit(-1, 0);
    for (; current < s32(flow.blocks.size()); ++current) write_block(flow.block_at(current));
    write_detours();
    write_switches();
    faults.write_rest();
}

}
