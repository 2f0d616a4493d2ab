// The native code of one function.
#pragma once

#include "translator/callees.h"
#include "translator/waits.h"

namespace N64Zarn {

// Keeps the state needed while the blocks of one decoded flow become native code: the register
// plan, the labels and the place reached so far. Detours, interruptions and switches are gathered
// in lists, each entry with its own label and register state, so that their code can be written
// apart from the blocks. The assembler, the context and the flow are held by reference and must
// outlive the object. Callers construct it and then have one entry point, write().
class FunctionCode {
public:
    FunctionCode(Assembly& assembly, const TranslationContext& context, std::size_t index, const Flow& flow);
    void write();

private:
    Assembly& assembly;
    const LiveGeneratorInputs& inputs;
    const TranslationContext& context;
    const FunctionInfo& function;
    const std::size_t function_index;
    const Flow& flow;
    // Members are initialised in the order in which they stand here, whatever order the
    // constructor lists, so one may only be built from those above it.
    const Waits waits;
    const RegisterPlan plan;
    RegisterCode code;
    Faults faults;
    Callees callees;

    std::vector<asmjit::Label> labels;  // of the blocks
    s32 current = 0;                    // the block that is written now
    s32 following = 0;                  // the one that is written after it
    s32 next = -1;                      // where it goes on

    // Jumps whose registers have to change on the way.
    struct Detour {
        asmjit::Label label;
        s32 from, to;
        RegisterCode::State state;
    };
    std::vector<Detour> detours;

    // Where the code looks for an interruption, and what follows when there is one.
    struct Interruption {
        asmjit::Label label, end;
        RegisterCode::State state;
    };
    std::vector<Interruption> interruptions;

    struct Switch {
        asmjit::Label label, outside;
        // A reference, not a copy: the table has to stay in place until the switches are written.
        const JumpTable& table;
        std::vector<asmjit::Label> targets;
        RegisterCode::State state;
    };
    std::vector<Switch> switches;

    bool is_mod() const { return context.origin == CodeOrigin::Mod; }
    // The number is not checked. A -1, which next starts with, would become a huge index, so only
    // a real block may be passed.
    const BlockStart& start_of(s32 block) const { return plan.starts[std::size_t(block)]; }
    // Counts from the instruction's place in the flow's array, so it must be an element of that
    // array and never a copy. The element at index 2 of a flow at 0x80001000 gives 0x80001008.
    u32 address_of(const Instruction& in) const { return flow.address + 4 * u32(&in - flow.instructions.data()); }

    void keep_memory_and_registers();
    void pass_memory_and_registers();
    void call_host(HostFunction* callee);
    void call_address(u32 target, const RelocationInfo* relocation);
    void leave_for(const asmjit::Operand& callee);
    void leave();
    void run_hook(const std::map<std::size_t, u64>& slots);
    void write_hooks();
    void trace_entry();

    void let_others_run();
    void wait(Wait kind);
    void leave_by_lookup();

    bool is_relocated(const Instruction& in) const;
    const s32* section_address(const RelocationInfo& relocation) const;
    void run_relocated(const Instruction& in);
    void access_control(const Instruction& in);
    void trap(const Instruction& in);
    void run(const Instruction& in);

    void suit(s32 from, s32 to);
    asmjit::Label way_to(s32 to);
    void go_on(s32 to);

    // Instructions with delay slots, in jump_code.cpp.
    void run_slot(const Instruction* slot);
    x86::CondCode compare_around(const Instruction& in, const Instruction* slot);
    x86::Gp read_around(u8 reg, const Instruction* slot);
    void branch(const Instruction& in, const Instruction* slot);
    void branch_and_link(const Instruction& in, const Instruction* slot);
    void call_register(const Instruction& in, const Instruction* slot);
    void jump_to_register(const Instruction& in, const Instruction* slot);
    void jump_through(const JumpTable& table, const x86::Gp& target);
    void run_with_slot(u32 index);

    void write_block(const Block& block);
    void write_exit(const Block& block);
    void write_blocks();
    void write_detours();
    void write_interruptions();
    void miss_table(const Switch& made);
    void write_switches();
};

}
