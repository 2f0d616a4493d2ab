/*
 * Writes the x86 code that carries the console's registers between the context and the PC's
 * registers, and keeps account, while code is written, of which places are valid and which are
 * dirty. A read loads its place on first use. A write to a place only marks it, and the context
 * gets the value with a flush or before a jump to a block that expects it there. This account
 * follows the order in which code is written, not the one in which it runs, so it has to be set
 * anew with resume where a jump arrives.
 */
#include "translator/register_code.h"

#include "guest/routine.h"
#include "translator/assembly.h"

namespace N64Zarn {

constexpr x86::Gp general_hosts[general_places] = {x86::rsi, x86::rdi, x86::r8,  x86::r9,  x86::r10,
                                                   x86::r11, x86::r13, x86::r14, x86::r15, x86::rbp};
constexpr u32 first_float_host = 3;

static void for_each(Places places, const auto& action)
{
    // Each round clears the lowest set bit: 0b1010 gives 1, then 3.
    for (; places; places &= places - 1) action(u32(std::countr_zero(places)));
}

x86::Xmm RegisterCode::float_host(Places place)
{
    // Float places come after the general ones, so the first of them becomes xmm3, just above the
    // scratch registers.
    return x86::xmm(u32(std::countr_zero(place)) - general_places + first_float_host);
}

x86::Mem RegisterCode::home(u8 reg, u32 size)
{
    if (reg < float_cell) return x86::ptr(context_register, 8 * reg, size);
    if (reg < high_product) return x86::ptr(context_register, s32(offsetof(zarn_context, f)) + 8 * (reg - float_cell), size);
    if (reg == high_product) return x86::ptr(context_register, context_high, size);
    if (reg == low_product) return x86::ptr(context_register, context_low, size);
    if (reg == float_condition) return x86::byte_ptr(context_register, context_condition);
    // Odd floats lie behind a pointer, so here home itself writes an instruction and overwrites
    // rdx. No value may wait in rdx meanwhile.
    mov(rdx, x86::ptr(context_register, offsetof(zarn_context, f_odd)));
    return x86::ptr(rdx, 16 * (reg - odd_float), size);
}

void RegisterCode::read_home(const x86::Gp& to, u8 reg)
{
    if (reg == float_condition) movzx(to.r32(), home(reg));
    else mov(to, home(reg, to.size()));
}

void RegisterCode::write_home(u8 reg, const x86::Gp& from)
{
    if (reg == float_condition) mov(home(reg), from.r8());
    else mov(home(reg), from.r64());
}

void RegisterCode::reload(Places places)
{
    for_each(places, [this](u32 place) {
        const u8 reg = now.allocation->register_in[place];
        if (place < general_places) read_home(general_hosts[place].r32(), reg);
        else if (now.allocation->wide >> place & 1) movsd(float_host(1u << place), home(reg));
        else movss(float_host(1u << place), home(reg, 4));
    });
}

void RegisterCode::store(Places places)
{
    for_each(places, [this](u32 place) {
        const u8 reg = now.allocation->register_in[place];
        if (place < general_places) {
            // A place has 32 bits and its home 64, so the value is extended on the way, which
            // costs rax.
            movsxd(rax, general_hosts[place].r32());
            write_home(reg, rax);
        } else if (now.allocation->wide >> place & 1) movsd(home(reg), float_host(1u << place));
        else movss(home(reg, 4), float_host(1u << place));
    });
}

void RegisterCode::load(Places places)
{
    reload(places & ~now.valid);
    now.valid |= places;
}

void RegisterCode::flush()
{
    store(now.dirty);
    now = {now.allocation};
}

void RegisterCode::restore(const State& state)
{
    // The dirty marks come back too, so what the flush has stored is merely stored once more
    // later.
    now = state;
    reload(state.valid);
}

Places RegisterCode::to_store(const BlockStart& start) const
{
    const bool changes_loop = &plan.allocations[start.loop] != now.allocation;
    // Within a loop, only what the block takes for stored and still needs: dirty 0b0110,
    // start.dirty 0b0010 and live 0b0111 leave 0b0100. Another allocation gives the places to
    // other registers, so then all dirty ones go.
    return changes_loop ? now.dirty : now.dirty & ~start.dirty & start.live;
}

Places RegisterCode::to_load(const BlockStart& start) const
{
    const bool changes_loop = &plan.allocations[start.loop] != now.allocation;
    return changes_loop ? start.held : start.held & ~now.valid;
}

void RegisterCode::suit(const BlockStart& start)
{
    // The order matters: to_load and store need the old state, reload needs the new allocation
    // that resume brings.
    const Places loaded = to_load(start);
    store(to_store(start));
    resume(start);
    reload(loaded);
}

x86::Gp RegisterCode::value(u8 reg, const x86::Gp& scratch)
{
    if (reg == passing_value) {
        if (!words()) movsxd(rcx, x86::ecx);
        return rcx;
    }
    if (const Places place = now.allocation->bit(reg)) {
        load(place);
        // This is the place itself, not a copy. Changing it would change the console's register
        // without a dirty mark.
        return result_of(reg);
    }
    // The xor changes the flags, so register 0 can't be fetched between a comparison and its use.
    if (reg == 0) xor_(scratch.r32(), scratch.r32());
    else read_home(sized(scratch), reg);
    return scratch;
}

x86::Gp RegisterCode::word(u8 reg, const x86::Gp& scratch)
{
    if (reg == passing_value) return rcx;
    if (words() || reg == 0) return value(reg, scratch);
    read_home(scratch.r32(), reg);
    return scratch;
}

x86::Xmm RegisterCode::float_value(u8 reg, const x86::Xmm& scratch, bool whole)
{
    if (const Places place = now.allocation->bit(reg)) {
        load(place);
        return float_host(place);
    }
    if (whole) movsd(scratch, home(reg));
    else movss(scratch, home(reg, 4));
    return scratch;
}

x86::Gp RegisterCode::result_of(u8 reg, const x86::Gp& scratch) const
{
    const Places place = now.allocation->bit(reg);
    return place ? general_hosts[std::countr_zero(place)] : scratch;
}

void RegisterCode::move(const x86::Gp& to, const x86::Gp& from)
{
    if (to != from) mov(sized(to), sized(from));
}

void RegisterCode::write(u8 reg, const x86::Gp& result, bool whole)
{
    if (reg == 0) return;
    if (const Places place = now.allocation->bit(reg)) {
        move(result_of(reg), result);
        now.valid |= place;
        now.dirty |= place;
        return;
    }
    // Extends the caller's own register in place, so its upper half is lost.
    if (!whole) movsxd(result.r64(), result.r32());
    write_home(reg, result);
}

void RegisterCode::write_float(u8 reg, const x86::Xmm& result, bool whole)
{
    const Places place = now.allocation->bit(reg);
    if (!place) {
        if (whole) movsd(home(reg), result);
        else movss(home(reg, 4), result);
        return;
    }
    // A word written to a wide place must leave the upper half alone. That half has to be loaded
    // first, and movss between registers copies only the lower 32 bits, where movaps would replace
    // everything.
    const bool keeps_upper = !whole && (now.allocation->wide & place);
    if (keeps_upper) load(place);
    if (float_host(place) != result) {
        if (keeps_upper) movss(float_host(place), result);
        else movaps(float_host(place), result);
    }
    now.valid |= place;
    now.dirty |= place;
}

}
