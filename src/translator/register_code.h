// Native code that works on the console's registers.
//
// rbx holds the context with all of them, r12 where game address 0 would lie in the PC's memory. rax, rcx, rdx and xmm0 to xmm2
// are free for each instruction. The others hold the registers that a loop uses most: general ones with their lower 32 bits,
// the upper ones zero. Around calls all of them stand in the context.
//
// A function without 64-bit instructions is taken to work on words, as all code for the console's 32-bit calling convention does:
// what it moves, combines or compares is cut to 32 bits and extended with its sign. That limit is meant. Nearly every function
// moves its arguments, and all of them would pay for upper halves that only mean something beside 64-bit instructions.
#pragma once

#include "translator/allocation.h"

#include <bit>

#include <asmjit/x86.h>

namespace N64Zarn {

namespace x86 = asmjit::x86;

constexpr x86::Gp context_register = x86::rbx, memory_register = x86::r12;
constexpr x86::Gp rax = x86::rax, rcx = x86::rcx, rdx = x86::rdx;

inline x86::Gp part(const x86::Gp& reg, bool whole) { return whole ? x86::Gp(reg.r64()) : reg.r32(); }

// Stands in rcx; only for the instruction that is written now.
constexpr u8 passing_value = register_count;

class RegisterCode : public x86::Assembler {
public:
    // What stands in the PC's registers where code is written now.
    struct State {
        const Allocation* allocation;
        Places valid = 0;  // the places that hold their register's value
        Places dirty = 0;  // of these, those whose value the context doesn't have yet
    };

    RegisterCode(asmjit::CodeHolder& holder, const RegisterPlan& plan)
        : Assembler(&holder), plan(plan), now{&plan.allocations[0]}
    {}

    const State& state() const { return now; }
    void resume(const State& state) { now = state; }  // where a jump arrives that was made in that state
    void resume(const BlockStart& start) { now = {&plan.allocations[start.loop], start.held, start.dirty}; }

    void flush();                      // everything to the context
    void restore(const State& state);  // after a flush

    // Whether a jump to a block needs no change, and the change. It leaves the flags as they are.
    bool suits(const BlockStart& start) const { return !to_store(start) && !to_load(start); }
    void suit(const BlockStart& start);

    bool words() const { return plan.works_on_words; }
    x86::Gp sized(const x86::Gp& reg) const { return part(reg, !words()); }

    // The register that has a value, which may be the scratch one.
    x86::Gp value(u8 reg, const x86::Gp& scratch);
    x86::Gp word(u8 reg, const x86::Gp& scratch);  // the lower 32 bits, the upper ones zero
    x86::Xmm float_value(u8 reg, const x86::Xmm& scratch, bool whole);

    // Where a result can be made, before it is written.
    x86::Gp result_of(u8 reg, const x86::Gp& scratch = rax) const;
    void move(const x86::Gp& to, const x86::Gp& from);
    void write(u8 reg, const x86::Gp& result, bool whole = false);  // else a word, which is extended with its sign
    void write_float(u8 reg, const x86::Xmm& result, bool whole);

    static x86::Xmm float_host(Places place);

private:
    const RegisterPlan& plan;
    State now;

    x86::Mem home(u8 reg, u32 size = 8);
    void read_home(const x86::Gp& to, u8 reg);
    void write_home(u8 reg, const x86::Gp& from);

    Places to_store(const BlockStart& start) const;
    Places to_load(const BlockStart& start) const;
    void store(Places places);
    void reload(Places places);
    void load(Places places);  // those that are not held yet
};

// All instructions that neither call nor jump.
void write_integer_instruction(RegisterCode& code, const Instruction& in);
void write_memory_instruction(RegisterCode& code, const Instruction& in);
void write_float_instruction(RegisterCode& code, const Instruction& in);

void compare_integers(RegisterCode& code, const Instruction& in);  // sets the flags

}
