// Writes the native code of one function.
//
// rbx holds the console's registers, r12 where game address 0 would lie in the PC's memory. rax, rcx, rdx and xmm0 to xmm2
// are free for each instruction. The others hold the console's registers that the function uses most: general ones with their
// lower 32 bits, the upper ones zero. Around calls all of them stand in memory.

#include "base/errors.h"
#include "guest/control_registers.h"
#include "guest/table.h"
#include "translator/assembly.h"
#include "translator/flow.h"

#include <algorithm>
#include <cstdarg>
#include <set>
#include <utility>

namespace N64Zarn {

using namespace asmjit;
using enum Operation;
using x86::CondCode;
namespace Inst = x86::Inst;

constexpr x86::Gp registers = x86::rbx, memory = x86::r12;
constexpr x86::Gp rax = x86::rax, rcx = x86::rcx, rdx = x86::rdx;
constexpr x86::Gp general_hosts[general_places] = {x86::rsi, x86::rdi, x86::r8,  x86::r9,  x86::r10,
                                                   x86::r11, x86::r13, x86::r14, x86::r15, x86::rbp};
constexpr u32 first_float_host = 3;

// A loop with calls that has run so often may be waiting for another thread. From then on it lets others run now and then.
constexpr s32 patience = 1 << 24, patience_afterwards = 1 << 16;

[[noreturn]] static void fail_in_code(const char* text) { base::fail("%s\n", text); }

static void report_long_loop(u32 function)
{
    static std::set<u32> reported;  // only one game thread runs at a time
    if (reported.insert(function).second) std::fprintf(stderr, "The function at 0x%08X loops very long\n", function);
}

[[gnu::format(printf, 1, 2)]] static std::string print(const char* format, ...)
{
    char text[300];
    va_list values;
    va_start(values, format);
    std::vsnprintf(text, sizeof text, format, values);
    va_end(values);
    return text;
}

static bool is_whole(Type type) { return type == Type::Long || type == Type::Double; }

static x86::Gp part(const x86::Gp& reg, bool whole) { return whole ? x86::Gp(reg.r64()) : reg.r32(); }

namespace {

class FunctionCode {
    Assembly& assembly;
    const TranslationContext& context;
    const FunctionInfo& function;
    const std::size_t function_index;
    const Flow& flow;
    x86::Assembler& code;

    std::vector<Label> labels;  // of the blocks
    s32 current = 0;            // the block that is written now
    const Allocation* allocation = &flow.allocations[0];

    // What stands in the PC's registers here, and what of it memory doesn't have yet.
    struct Held {
        Places valid = 0, dirty = 0;
    } held;

    struct Detour {
        Label label;
        s32 from, to;
        const Allocation* allocation;
        Held held;
    };
    std::vector<Detour> detours;
    std::vector<std::pair<Label, std::string>> texts, unbound_texts;
    struct SwitchEnd {
        Label label;
        u32 jump_address, table;
    };
    std::vector<SwitchEnd> switch_ends;
    struct SwitchTable {
        Label label, missing;
        std::vector<Label> entries;
    };
    std::vector<SwitchTable> switch_tables;

    // Code of the game may have such places, as long as it never comes there.
    void refuse(const std::string& reason)
    {
        if (context.use_lookup_for_all_calls) return fail(function.name + ": " + reason);
        std::fprintf(stderr, "%s\n", reason.c_str());
        assembly.failed = true;
    }

    void fail(const std::string& text)
    {
        code.lea(x86::rdi, x86::ptr(text_label(text)));
        code.call(imm(fail_in_code));
    }

    Label text_label(const std::string& text)
    {
        texts.emplace_back(code.newLabel(), text);
        return texts.back().first;
    }

    // Registers.

    x86::Mem home(u8 reg, u32 size = 8)
    {
        if (reg < float_cell) return x86::ptr(registers, 8 * reg, size);
        if (reg < high_product) return x86::ptr(registers, s32(offsetof(zarn_context, f)) + 8 * (reg - float_cell), size);
        if (reg < odd_float) return x86::ptr(x86::rsp, frame_high + 8 * (reg - high_product), size);
        code.mov(rdx, x86::ptr(registers, offsetof(zarn_context, f_odd)));
        return x86::ptr(rdx, 16 * (reg - odd_float), size);
    }

    static x86::Xmm float_host(u32 place) { return x86::xmm(place - general_places + first_float_host); }

    void load_place(u32 place)
    {
        const u8 reg = allocation->register_in[place];
        if (place < general_places) code.mov(general_hosts[place].r32(), home(reg, 4));
        else if (allocation->wide >> place & 1) code.movsd(float_host(place), home(reg));
        else code.movss(float_host(place), home(reg, 4));
    }

    // Leaves the flags as they are.
    void store_place(u32 place)
    {
        const u8 reg = allocation->register_in[place];
        if (place < general_places) {
            code.movsxd(rax, general_hosts[place].r32());
            code.mov(home(reg), rax);
        } else if (allocation->wide >> place & 1) code.movsd(home(reg), float_host(place));
        else code.movss(home(reg, 4), float_host(place));
    }

    static void for_each(Places places, const auto& action)
    {
        for (; places; places &= places - 1) action(u32(std::countr_zero(places)));
    }

    void load(Places places)
    {
        for_each(places & ~held.valid, [this](u32 place) { load_place(place); });
        held.valid |= places;
    }

    void flush()
    {
        for_each(held.dirty, [this](u32 place) { store_place(place); });
        held = {};
    }

    bool words() const { return flow.works_on_words; }
    x86::Gp sized(const x86::Gp& reg) const { return part(reg, !words()); }

    // The register that has a value, which may be the scratch one.
    x86::Gp value(u8 reg, const x86::Gp& scratch)
    {
        const s32 place = allocation->place_of[reg];
        if (place >= 0) {
            load(1u << place);
            return general_hosts[place];
        }
        if (reg == 0) code.xor_(scratch.r32(), scratch.r32());
        else code.mov(sized(scratch), home(reg, words() ? 4 : 8));
        return scratch;
    }

    // The lower 32 bits, the upper ones zero.
    x86::Gp word(u8 reg, const x86::Gp& scratch)
    {
        if (words() || reg == 0) return value(reg, scratch);
        code.mov(scratch.r32(), home(reg, 4));
        return scratch;
    }

    x86::Gp result_of(u8 reg, const x86::Gp& scratch = rax) const
    {
        const s32 place = allocation->place_of[reg];
        return place >= 0 ? general_hosts[place] : scratch;
    }

    void move(const x86::Gp& to, const x86::Gp& from)
    {
        if (to != from) code.mov(sized(to), sized(from));
    }

    void write(u8 reg, const x86::Gp& result, bool whole = false)
    {
        if (reg == 0) return;
        if (const Places place = allocation->bit(reg)) {
            move(result_of(reg), result);
            held.valid |= place;
            held.dirty |= place;
            return;
        }
        if (!whole) code.movsxd(result.r64(), result.r32());
        code.mov(home(reg), result.r64());
    }

    x86::Xmm float_value(u8 reg, const x86::Xmm& scratch, bool whole)
    {
        const s32 place = allocation->place_of[reg];
        if (place >= 0) {
            load(1u << place);
            return float_host(u32(place));
        }
        if (whole) code.movsd(scratch, home(reg));
        else code.movss(scratch, home(reg, 4));
        return scratch;
    }

    void write_float(u8 reg, const x86::Xmm& result, bool whole)
    {
        const Places place = allocation->bit(reg);
        if (!place) {
            if (whole) code.movsd(home(reg), result);
            else code.movss(home(reg, 4), result);
            return;
        }
        const x86::Xmm host = float_host(u32(std::countr_zero(place)));
        const bool keeps_upper = !whole && (allocation->wide & place);
        if (keeps_upper) load(place);
        if (host != result) {
            if (keeps_upper) code.movss(host, result);
            else code.movaps(host, result);
        }
        held.valid |= place;
        held.dirty |= place;
    }

    // Addresses that depend on where a section lies.

    // Whether the relocation has to be followed. An immediate already has the address of a section that never moves.
    static bool acts(const TranslationContext& context, const RelocationInfo* relocation)
    {
        if (!relocation) return false;
        if (relocation->is_reference_symbol) return true;
        const u16 section = relocation->target_section;
        return section < context.sections.size() && context.sections[section].relocatable;
    }

    bool is_relocated(const Instruction& in) const { return acts(context, in.relocation); }

    const s32* section_address(const RelocationInfo& relocation) const
    {
        const auto moved = context.bss_to_data_section.find(relocation.target_section);
        const u32 section = moved == context.bss_to_data_section.end() ? relocation.target_section : moved->second;
        const auto& inputs = assembly.inputs;
        const auto addresses =
            relocation.is_reference_symbol ? inputs.reference_section_addresses : inputs.local_section_addresses;
        return section < addresses.size() ? &addresses[section] : nullptr;
    }

    // The half of the address that the instruction is to have.
    void load_relocated(const Instruction& in, const x86::Gp& result)
    {
        const RelocationInfo& relocation = *in.relocation;
        const bool is_high = in.operation == LoadUpper;
        const s32* const section = section_address(relocation);
        if (!section || relocation.type != (is_high ? RelocationType::High : RelocationType::Low))
            return refuse(print("Unsupported reloc type %d on %s instruction in %s", int(relocation.type), in.name,
                                function.name.c_str()));
        code.mov(result, imm(section));
        code.mov(result.r32(), x86::ptr(result));
        code.add(result.r32(), relocation.target_section_offset);
        if (!is_high) return void(code.movsx(result, result.r16()));
        code.add(result.r32(), 0x8000);  // the lower half will be added with its sign
        code.and_(result.r32(), s32(0xFFFF0000));
    }

    // Integers.

    void calculate(const Instruction& in)
    {
        if (in.operation == Nor) return calculate_with(in, Inst::kIdOr, true);
        constexpr Inst::Id ids[] = {Inst::kIdAdd, Inst::kIdSub, Inst::kIdAnd, Inst::kIdOr, Inst::kIdXor};
        calculate_with(in, ids[u32(in.operation) - u32(Add)], false);
    }

    void calculate_with(const Instruction& in, Inst::Id id, bool inverts)
    {
        const bool whole = in.type == Type::Long || (in.type == Type::Register && !words());
        const auto size = [whole](const x86::Gp& reg) { return part(reg, whole); };
        const bool is_relocated_here = is_relocated(in);
        if (is_relocated_here) load_relocated(in, rcx);

        x86::Gp result = result_of(in.output);
        u8 first = in.first, second = in.second;
        const bool has_number = in.has_immediate && !is_relocated_here;
        if (!in.has_immediate && second != 0 && id != Inst::kIdSub && (first == 0 || result == result_of(second, rcx)))
            std::swap(first, second);
        const bool changes_nothing = has_number ? in.immediate == 0 : !in.has_immediate && second == 0;

        if (has_number && first == 0 && id != Inst::kIdAnd) code.mov(size(result), in.immediate);
        else if (changes_nothing && id != Inst::kIdAnd) move(result, value(first, result));
        else if (has_number) {
            const x86::Gp from = value(first, result);
            if (id == Inst::kIdAdd && from != result) code.lea(size(result), x86::ptr(from, in.immediate));
            else {
                move(result, from);
                code.emit(id, size(result), imm(in.immediate));
            }
        } else {
            const x86::Gp other = in.has_immediate ? rcx : value(second, rcx);
            if (result == other && first != second) result = rax;
            const x86::Gp from = value(first, result);
            if (id == Inst::kIdAdd && from != result) code.lea(size(result), x86::ptr(from, other));
            else {
                move(result, from);
                code.emit(id, size(result), size(other));
            }
        }
        if (inverts) code.not_(size(result));
        write(in.output, result, whole);
    }

    // The second operand of a comparison or branch, after the first.
    void compare_integers(const Instruction& in)
    {
        const x86::Gp first = sized(value(in.first, rax));
        if (in.has_immediate) code.cmp(first, in.immediate);
        else if (in.second == 0) code.test(first, first);
        else code.cmp(first, sized(value(in.second, rcx)));
    }

    void set_less(const Instruction& in)
    {
        compare_integers(in);
        code.set(in.operation == Less ? CondCode::kL : CondCode::kB, x86::al);
        const x86::Gp result = result_of(in.output);
        code.movzx(result.r32(), x86::al);
        write(in.output, result);
    }

    void shift(const Instruction& in)
    {
        const bool whole = in.type == Type::Long;
        // As the console does: the upper half takes part.
        const bool takes_upper = whole || (in.operation == ShiftRightSigned && !words());
        const auto size = [&](const x86::Gp& reg) { return part(reg, takes_upper); };
        constexpr Inst::Id ids[] = {Inst::kIdShl, Inst::kIdShr, Inst::kIdSar};
        const Inst::Id id = ids[u32(in.operation) - u32(ShiftLeft)];
        if (!in.has_immediate) {
            const x86::Gp count = value(in.second, rcx);
            if (count != rcx) code.mov(x86::ecx, count.r32());
            if (!whole) code.and_(x86::ecx, 31);
        }
        const x86::Gp result = result_of(in.output);
        move(result, value(in.first, result));
        if (!in.has_immediate) code.emit(id, size(result), x86::cl);
        else if (in.immediate != 0) code.emit(id, size(result), imm(in.immediate));
        write(in.output, result, whole);
    }

    void multiply(const Instruction& in)
    {
        const bool whole = in.type == Type::Long;
        const auto size = [&](const x86::Gp& reg) { return part(reg, whole); };
        const x86::Gp second = value(in.second, rcx);
        const x86::Gp first = value(in.first, rax);
        if (first != rax) code.mov(size(rax), size(first));
        if (in.operation == Multiply) code.imul(size(second));
        else code.mul(size(second));
        write(low_product, rax, whole);
        write(high_product, rdx, whole);
    }

    // Dividing by zero doesn't stop the console.
    void divide(const Instruction& in)
    {
        const bool whole = in.type == Type::Long, is_signed = in.operation == Divide;
        const bool wide = whole || is_signed;  // so that no quotient of words is too large
        const auto size = [&](const x86::Gp& reg) { return part(reg, wide); };
        const auto take = [&](const x86::Gp& to, const x86::Gp& from) {
            if (!whole && is_signed) code.movsxd(to, from.r32());
            else if (to != from) code.mov(size(to), size(from));
        };
        take(rcx, value(in.second, rcx));
        take(rax, value(in.first, rax));

        const Label by_zero = code.newLabel(), by_minus_one = code.newLabel(), end = code.newLabel();
        code.test(size(rcx), size(rcx));
        code.jz(by_zero);
        if (is_signed) {
            code.cmp(rcx, -1);
            code.je(by_minus_one);
            code.cqo();
            code.idiv(rcx);
        } else {
            code.xor_(x86::edx, x86::edx);
            code.div(size(rcx));
        }
        code.jmp(end);
        if (is_signed) {
            code.bind(by_minus_one);
            code.neg(rax);
            code.xor_(x86::edx, x86::edx);
            code.jmp(end);
        }
        code.bind(by_zero);
        code.mov(rdx, rax);
        if (is_signed) {  // 1 for a negative dividend, else -1
            code.not_(rax);
            code.sar(rax, 63);
            code.or_(rax, 1);
        } else code.or_(rax, -1);
        code.bind(end);
        write(low_product, rax, whole);
        write(high_product, rdx, whole);
    }

    // Memory.

    // Bytes and halfwords lie mirrored in their words.
    x86::Mem place_in_memory(const Instruction& in, u32 mirror)
    {
        const x86::Gp base = address_in(in, mirror != 0);
        if (mirror == 0) return x86::ptr(memory, base, 0, is_relocated(in) ? 0 : in.immediate);
        code.xor_(x86::ecx, mirror);
        return x86::ptr(memory, rcx);
    }

    // The whole address in ecx, or only its register.
    x86::Gp address_in(const Instruction& in, bool completes)
    {
        if (is_relocated(in)) {
            load_relocated(in, rcx);
            code.add(x86::ecx, word(in.first, rax).r32());
            return rcx;
        }
        const x86::Gp base = word(in.first, rcx);
        if (!completes) return base;
        code.lea(x86::ecx, x86::ptr(base, in.immediate));
        return rcx;
    }

    void load_memory(const Instruction& in)
    {
        const x86::Gp result = in.output < float_cell ? result_of(in.output) : rax;
        const auto place = [&](u32 mirror, u32 size) {
            x86::Mem mem = place_in_memory(in, mirror);
            mem.setSize(size);
            return mem;
        };
        switch (in.type) {
        case Type::Byte: code.movsx(result.r32(), place(3, 1)); break;
        case Type::UnsignedByte: code.movzx(result.r32(), place(3, 1)); break;
        case Type::Half: code.movsx(result.r32(), place(2, 2)); break;
        case Type::UnsignedHalf: code.movzx(result.r32(), place(2, 2)); break;
        case Type::Word:
        case Type::UnsignedWord: code.mov(result.r32(), place(0, 4)); break;
        case Type::Single: code.movss(x86::xmm0, place(0, 4)); return write_float(in.output, x86::xmm0, false);
        case Type::Double:
        case Type::Long:
            code.mov(rax, place(0, 8));
            code.rol(rax, 32);  // the high word lies first
            if (in.type == Type::Long) return write(in.output, rax, true);
            code.movq(x86::xmm0, rax);
            return write_float(in.output, x86::xmm0, true);
        case Type::Register: __builtin_unreachable();
        }
        write(in.output, result, in.type == Type::UnsignedWord);
    }

    void store_memory(const Instruction& in)
    {
        if (in.type == Type::Single) {
            const x86::Xmm stored = float_value(in.second, x86::xmm0, false);
            return void(code.movss(place_in_memory(in, 0), stored));
        }
        if (is_whole(in.type)) {
            const x86::Mem place = place_in_memory(in, 0);
            if (in.type == Type::Double) code.movq(rax, float_value(in.second, x86::xmm0, true));
            else code.mov(rax, value(in.second, rax));
            code.rol(rax, 32);
            return void(code.mov(place, rax));
        }
        const u32 mirror = in.type == Type::Byte ? 3 : in.type == Type::Half ? 2 : 0;
        const x86::Mem place = place_in_memory(in, mirror);
        const x86::Gp stored = value(in.second, rax);
        if (in.type == Type::Byte) code.mov(place, stored.r8());
        else if (in.type == Type::Half) code.mov(place, stored.r16());
        else code.mov(place, stored.r32());
    }

    // Accesses to the part of a word that lies before or behind an address. rcx counts the bits that are left out.
    void merge(const Instruction& in)
    {
        const bool whole = in.type == Type::Long, is_left = in.operation == LoadLeft || in.operation == StoreLeft;
        const bool loads = in.operation == LoadLeft || in.operation == LoadRight;
        const s32 last = whole ? 7 : 3;
        const auto size = [&](const x86::Gp& reg) { return part(reg, whole); };
        const auto swap_words = [&] {
            if (whole) code.rol(rax, 32);
        };
        const auto shift_by_rcx = [&](const x86::Gp& reg) {
            code.emit(is_left == loads ? Inst::kIdShl : Inst::kIdShr, size(reg), x86::cl);
        };

        address_in(in, true);
        code.mov(x86::edx, x86::ecx);
        code.and_(x86::edx, ~last);
        code.and_(x86::ecx, last);
        if (!is_left) code.xor_(x86::ecx, last);
        code.shl(x86::ecx, 3);
        code.mov(size(rax), x86::ptr(memory, rdx));
        swap_words();
        if (loads) {
            shift_by_rcx(rax);
            code.mov(size(rdx), -1);
            shift_by_rcx(rdx);
            code.not_(size(rdx));
            const x86::Gp old = value(in.second, rcx);
            code.and_(size(rdx), size(old));
            code.or_(size(rax), size(rdx));
            return write(in.output, rax, whole);
        }
        code.mov(x86::dword_ptr(x86::rsp, frame_address), x86::edx);
        code.mov(size(rdx), -1);
        shift_by_rcx(rdx);
        code.not_(size(rdx));
        code.and_(size(rax), size(rdx));
        const x86::Gp stored = value(in.second, rdx);
        if (stored != rdx) code.mov(size(rdx), size(stored));
        shift_by_rcx(rdx);
        code.or_(size(rax), size(rdx));
        swap_words();
        code.mov(x86::ecx, x86::dword_ptr(x86::rsp, frame_address));
        code.mov(x86::ptr(memory, rcx), size(rax));
    }

    // Floating-point numbers.

    void calculate_floats(const Instruction& in)
    {
        const bool whole = in.type == Type::Double;
        constexpr Inst::Id ids[][2] = {{Inst::kIdAddss, Inst::kIdAddsd},
                                       {Inst::kIdSubss, Inst::kIdSubsd},
                                       {Inst::kIdMulss, Inst::kIdMulsd},
                                       {Inst::kIdDivss, Inst::kIdDivsd}};
        const x86::Xmm second = float_value(in.second, x86::xmm1, whole);
        const x86::Xmm first = float_value(in.first, x86::xmm0, whole);
        const Places place = allocation->bit(in.output);
        const bool keeps_upper = !whole && (allocation->wide & place);
        const bool in_place = place && in.output != in.second && (in.output == in.first || !keeps_upper);
        const x86::Xmm result = in_place ? float_host(u32(std::countr_zero(place))) : x86::xmm0;
        if (result != first) code.movaps(result, first);
        code.emit(ids[u32(in.operation) - u32(AddFloat)][whole], result, second);
        write_float(in.output, result, whole);
    }

    // Changes the sign, or takes it away.
    void set_sign(const Instruction& in)
    {
        const bool whole = in.type == Type::Double, negates = in.operation == Negate;
        const u64 sign = whole ? 1ull << 63 : 1ull << 31;
        code.mov(rax, negates ? sign : sign - 1);
        code.movq(x86::xmm1, rax);
        const x86::Xmm from = float_value(in.first, x86::xmm0, whole);
        if (from != x86::xmm0) code.movaps(x86::xmm0, from);
        if (negates) code.xorps(x86::xmm0, x86::xmm1);
        else code.andps(x86::xmm0, x86::xmm1);
        write_float(in.output, x86::xmm0, whole);
    }

    void take_root(const Instruction& in)
    {
        const bool whole = in.type == Type::Double;
        const x86::Xmm from = float_value(in.first, x86::xmm1, whole);
        if (whole) code.sqrtsd(x86::xmm0, from);
        else code.sqrtss(x86::xmm0, from);
        write_float(in.output, x86::xmm0, whole);
    }

    void move_float(const Instruction& in)
    {
        // As the game does: the whole register moves.
        write_float(in.output, float_value(in.first, x86::xmm0, true), true);
    }

    void convert(const Instruction& in)
    {
        const x86::Xmm from = float_value(in.first, x86::xmm1, is_whole(in.source));
        const bool from_integer = in.source == Type::Word || in.source == Type::Long;
        const bool whole = is_whole(in.type);
        if (from_integer) {
            const x86::Gp integer = part(rax, in.source == Type::Long);
            if (in.source == Type::Long) code.movq(rax, from);
            else code.movd(x86::eax, from);
            code.xorps(x86::xmm0, x86::xmm0);
            if (whole) code.cvtsi2sd(x86::xmm0, integer);
            else code.cvtsi2ss(x86::xmm0, integer);
        } else if (in.type == Type::Double) code.cvtss2sd(x86::xmm0, from);
        else if (in.type == Type::Single) code.cvtsd2ss(x86::xmm0, from);
        else {
            if (in.source == Type::Double) code.cvtsd2si(rax, from);
            else code.cvtss2si(rax, from);
            code.movq(x86::xmm0, rax);
        }
        write_float(in.output, x86::xmm0, whole);
    }

    // To a word, whatever the rounding mode is.
    void round(const Instruction& in)
    {
        x86::Xmm from = float_value(in.first, x86::xmm0, in.source == Type::Double);
        if (in.source == Type::Single) {
            code.cvtss2sd(x86::xmm0, from);
            from = x86::xmm0;
        }
        if (in.operation == Truncate) code.cvttsd2si(x86::eax, from);  // what doesn't fit becomes the lowest number
        else {
            code.cvttsd2si(rax, from);
            code.cvtsi2sd(x86::xmm1, rax);
            if (in.operation == Round) {  // halves go away from zero
                code.movaps(x86::xmm2, from);
                code.subsd(x86::xmm2, x86::xmm1);
                code.addsd(x86::xmm2, x86::xmm2);
                code.cvttsd2si(rcx, x86::xmm2);
                code.add(rax, rcx);
            } else if (in.operation == Ceiling) {
                code.ucomisd(x86::xmm1, from);
                code.adc(rax, 0);
            } else {
                code.ucomisd(from, x86::xmm1);
                code.sbb(rax, 0);
            }
        }
        code.movd(x86::xmm0, x86::eax);
        write_float(in.output, x86::xmm0, false);
    }

    // What isn't a number is neither equal nor less.
    void compare_floats(const Instruction& in)
    {
        const bool whole = in.source == Type::Double;
        x86::Xmm first = float_value(in.first, x86::xmm0, whole), second = float_value(in.second, x86::xmm1, whole);
        if (in.operation != EqualFloat) std::swap(first, second);
        if (whole) code.ucomisd(first, second);
        else code.ucomiss(first, second);
        switch (in.operation) {
        case EqualFloat:
            code.sete(x86::al);
            code.setnp(x86::cl);
            code.and_(x86::al, x86::cl);
            break;
        case LessFloat: code.seta(x86::al); break;
        case LessEqualFloat: code.setae(x86::al); break;
        default: code.xor_(x86::eax, x86::eax);
        }
        code.movzx(x86::eax, x86::al);
        write(float_condition, rax);
    }

    void move_to_float(const Instruction& in)
    {
        const x86::Gp from = value(in.first, rax);
        if (in.type == Type::Long) code.movq(x86::xmm0, from);
        else code.movd(x86::xmm0, from.r32());
        write_float(in.output, x86::xmm0, in.type == Type::Long);
    }

    void move_from_float(const Instruction& in)
    {
        const bool whole = in.type == Type::Long;
        const x86::Xmm from = float_value(in.first, x86::xmm0, whole);
        const x86::Gp result = result_of(in.output);
        if (whole) code.movq(result, from);
        else code.movd(result.r32(), from);
        write(in.output, result, whole);
    }

    // Calls.

    void pass_memory_and_registers()
    {
        code.mov(x86::rdi, memory);
        code.sub(x86::rdi, s32(guest::memory_start));
        code.mov(x86::rsi, registers);
    }

    void call_host(HostFunction* callee)
    {
        flush();
        pass_memory_and_registers();
        code.call(imm(callee));
    }

    void access_control(const Instruction& in)
    {
        const u32 number = in.word >> 11 & 31;
        const bool is_status = in.operation <= WriteStatus;
        if (is_status && number != 12) return refuse(print("Unhandled cop0 register in %s: %u", in.name, number));
        if (!is_status && number != 31) return refuse(print("Invalid FP control register for %s: %u", in.name, number));

        const x86::Gp given = value(in.first, rcx);
        flush();
        code.mov(x86::edx, given.r32());
        code.mov(x86::rdi, registers);
        switch (in.operation) {
        case ReadStatus: code.call(imm(cop0_status_read)); break;
        case WriteStatus:
            code.mov(x86::esi, x86::edx);
            code.call(imm(cop0_status_write));
            break;
        case ReadFloatControl: code.call(imm(guest::read_float_control)); break;
        default: code.mov(x86::edi, x86::edx); code.call(imm(guest::write_float_control));
        }
        write(in.output, rax);
    }

    void run_hook(const std::unordered_map<u64, u64>& hooks)
    {
        const auto hook = hooks.find(function_index);
        if (hook == hooks.end()) return;
        flush();
        code.mov(rdx, hook->second);
        pass_memory_and_registers();
        code.call(imm(assembly.inputs.run_hook));
    }

    // A call that is bound later reads its target from a place of its own. Until then it leads to an end with a message.
    HostFunction** new_target(const std::string& text)
    {
        assembly.targets.push_back(nullptr);
        assembly.unbound.emplace_back(&assembly.targets.back(), code.newLabel());
        unbound_texts.emplace_back(assembly.unbound.back().second, text);
        return &assembly.targets.back();
    }

    Operand later(HostFunction** target)
    {
        code.mov(rax, imm(target));
        return x86::ptr(rax, 0, 8);
    }

    Operand prepare_reference_call(const RelocationInfo& relocation)
    {
        const u32 symbol = relocation.symbol_index, offset = relocation.target_section_offset;
        const u16 section = relocation.target_section;
        const char* const name = function.name.c_str();
        if (relocation.type != RelocationType::Jump)
            refuse(print("Unsupported reloc type %d on jal instruction in %s", int(relocation.type), name));
        if (section == event_section) {
            code.mov(x86::edx, symbol + assembly.inputs.base_event_index);
            return imm(assembly.inputs.trigger_event);
        }
        const auto& symbols = section == import_section ? context.import_symbols : context.reference_symbols;
        if (!context.skip_reference_symbol_validation && (symbol >= symbols.size() || symbols[symbol].section_offset != offset))
            refuse(print("Function %s uses a MIPS_R_26 addend, which is not supported yet", name));

        if (section == import_section) {
            HostFunction**& target = assembly.import_calls[symbol];
            if (!target) target = new_target(print("%s called import %u, which is not bound", name, symbol));
            return later(target);
        }
        HostFunction** const target =
            new_target(print("%s called section %u, offset 0x%X, which is not bound", name, section, offset));
        assembly.reference_calls.push_back({{section, offset}, target});
        return later(target);
    }

    // Where the function of the same image stands that starts at an address. One in the caller's section comes first.
    std::vector<std::size_t> find_functions(u32 target, const RelocationInfo* relocation) const
    {
        const bool has_section = relocation && relocation->target_section < first_special_section;
        const u16 section = has_section ? relocation->target_section : function.section_index;
        std::vector<std::size_t> others;
        const auto found = context.functions_by_address.find(target);
        if (found == context.functions_by_address.end()) return others;
        for (const std::size_t i : found->second) {
            const FunctionInfo& candidate = context.functions[i];
            const bool has_code = !candidate.words.empty() || candidate.address >> 24 == 0x8F;
            if (has_code && candidate.section_index == section) return {i};
            if (has_code && !context.sections[candidate.section_index].relocatable) others.push_back(i);
        }
        const SectionInfo* const own = section < context.sections.size() ? &context.sections[section] : nullptr;
        if (own && target - own->ram_address < own->size) others.clear();
        return others;
    }

    // What is to be called, or jumped to, once memory and registers are passed.
    Operand prepare_call(u32 target, const RelocationInfo* relocation)
    {
        if (relocation && relocation->is_reference_symbol) return prepare_reference_call(*relocation);
        if (!context.use_lookup_for_all_calls) {
            const std::vector<std::size_t> callees = find_functions(target, relocation);
            if (callees.size() == 1) return function_label(callees[0]);
            if (callees.empty()) refuse(print("No function found for jal target: 0x%08X", target));
        }
        code.mov(x86::edx, target);
        return imm(zarn::overlays::call_function);
    }

    Label function_label(std::size_t index)
    {
        Label& label = assembly.functions[index];
        if (!label.isValid()) label = code.newLabel();
        return label;
    }

    void call_address(u32 target, const RelocationInfo* relocation)
    {
        flush();
        const Operand callee = prepare_call(target, relocation);
        pass_memory_and_registers();
        code.emit(Inst::kIdCall, callee);
    }

    // A called function takes the place of this one, so that a loop across two doesn't eat the stack.
    void leave_for(const Operand& callee)
    {
        pass_memory_and_registers();
        if (assembly.inputs.return_hooks.contains(function_index)) {
            code.emit(Inst::kIdCall, callee);
            return leave();
        }
        leave_frame(code);
        code.emit(Inst::kIdJmp, callee);
    }

    void leave()
    {
        flush();
        run_hook(assembly.inputs.return_hooks);
        leave_frame(code);
        code.ret();
    }

    // Where control goes.

    const Block& block_at(s32 number) const { return flow.blocks[std::size_t(number)]; }
    bool changes_loop(s32 to) const { return &flow.allocations[block_at(to).loop] != allocation; }

    Places to_store(s32 to) const
    {
        return changes_loop(to) ? held.dirty : held.dirty & ~block_at(to).dirty & block_at(to).live;
    }
    Places to_load(s32 to) const { return block_at(to).held & ~(changes_loop(to) ? 0 : held.valid); }

    Block::Wait wait_before(s32 from, s32 to) const
    {
        return to <= from && assembly.inputs.yield ? block_at(from).wait : Block::Wait::No;
    }

    // Brings the registers into the state in which a block begins.
    void suit(s32 from, s32 to)
    {
        switch (wait_before(from, to)) {
        case Block::Wait::No: break;
        case Block::Wait::Yes: let_others_run(); break;
        case Block::Wait::Perhaps: {
            const Label goes_on = code.newLabel();
            code.dec(x86::dword_ptr(x86::rsp, frame_patience));
            code.jnz(goes_on);
            code.mov(x86::dword_ptr(x86::rsp, frame_patience), patience_afterwards);
            const Held before = held;
            report_wait();
            let_others_run();
            load(before.valid);
            held = before;
            code.bind(goes_on);
        }
        }
        const Places loaded = to_load(to);
        for_each(to_store(to), [this](u32 place) { store_place(place); });
        allocation = &flow.allocations[block_at(to).loop];
        for_each(loaded, [this](u32 place) { load_place(place); });
    }

    void let_others_run() { call_host(assembly.inputs.yield); }

    void report_wait()
    {
        flush();
        code.mov(x86::edi, flow.address);
        code.call(imm(report_long_loop));
    }

    // Where to jump to reach a block.
    Label way_to(s32 to)
    {
        if (!to_store(to) && !to_load(to) && wait_before(current, to) == Block::Wait::No) return labels[std::size_t(to)];
        detours.push_back({code.newLabel(), current, to, allocation, held});
        return detours.back().label;
    }

    void go_on(s32 to)
    {
        suit(current, to);
        if (to != current + 1) code.jmp(labels[std::size_t(to)]);
    }

    // Delay slots.

    void run_slot(const Instruction* slot)
    {
        if (!slot) return;
        if (slot->has_delay_slot()) return refuse(print("Unhandled instruction: %s", slot->name));
        run(*slot);
    }

    static bool changes(const Instruction* slot, u8 reg) { return slot && reg != 0 && slot->output == reg; }

    CondCode compare(const Instruction& in)
    {
        compare_integers(in);
        constexpr CondCode codes[] = {CondCode::kE, CondCode::kNE, CondCode::kL, CondCode::kLE, CondCode::kG, CondCode::kGE};
        return codes[u32(in.operation) - u32(BranchEqual)];
    }

    // The branch decides before its delay slot runs.
    CondCode compare_around(const Instruction& in, const Instruction* slot)
    {
        if (!changes(slot, in.first) && !changes(slot, in.second)) {
            run_slot(slot);
            return compare(in);
        }
        const x86::Mem decision = x86::byte_ptr(x86::rsp, frame_saved);
        code.set(compare(in), decision);
        run_slot(slot);
        code.cmp(decision, 0);
        return CondCode::kNE;
    }

    x86::Gp read_around(u8 reg, const Instruction* slot)
    {
        if (!changes(slot, reg)) {
            run_slot(slot);
            return word(reg, rcx);
        }
        const x86::Mem saved = x86::dword_ptr(x86::rsp, frame_saved);
        code.mov(saved, word(reg, rcx).r32());
        run_slot(slot);
        code.mov(x86::ecx, saved);
        return rcx;
    }

    void branch(const Instruction& in, const Instruction* slot)
    {
        if (is_relocated(in))
            refuse(print("Unsupported reloc type %d on %s instruction in %s", int(in.relocation->type), in.name,
                         function.name.c_str()));
        CondCode condition = compare_around(in, in.likely ? nullptr : slot);
        const Block& block = block_at(current);
        s32 jumps = block.taken;
        next = block.next;
        if (jumps == current + 1) {
            std::swap(jumps, next);
            condition = x86::negateCond(condition);
        }
        code.j(condition, way_to(jumps));
    }
    s32 next = -1;  // the block after this one

    void branch_and_link(const Instruction& in, const Instruction* slot, u32 address)
    {
        const Label goes_on = code.newLabel();
        const CondCode condition = compare_around(in, in.likely ? nullptr : slot);
        flush();
        code.j(x86::negateCond(condition), goes_on);
        if (in.likely) run_slot(slot);
        call_address(in.target(address), in.relocation);
        code.bind(goes_on);
    }

    void call_register(const Instruction& in, const Instruction* slot)
    {
        if (const u32 link = in.word >> 11 & 31; link != return_address)
            return refuse(print("Invalid return address reg for jalr: f%u", link));
        const x86::Gp target = read_around(in.first, slot);
        flush();
        code.mov(x86::edx, target.r32());
        pass_memory_and_registers();
        code.call(imm(zarn::overlays::call_function));
    }

    void jump_to_register(const Instruction& in, const Instruction* slot, u32 index)
    {
        if (in.first == return_address) {
            run_slot(slot);
            return leave();
        }
        const x86::Gp target = read_around(in.first, slot);
        if (const JumpTable* table = flow.table_at(index)) return jump_through(*table, target);
        flush();
        code.mov(x86::edx, target.r32());
        leave_for(imm(zarn::overlays::call_function));
    }

    // The console's table holds addresses of the console; a table in the code leads from them to native ones.
    void jump_through(const JumpTable& table, const x86::Gp& target)
    {
        const auto [lowest, highest] = std::ranges::minmax(table.entries);
        const SectionInfo& section = context.sections[function.section_index];
        if (target != rcx) code.mov(x86::ecx, target.r32());
        if (section.relocatable) {
            if (function.section_index >= assembly.inputs.local_section_addresses.size())
                return refuse(print("Section %u has no address", function.section_index));
            code.mov(rax, imm(&assembly.inputs.local_section_addresses[function.section_index]));
            code.sub(x86::ecx, x86::ptr(rax));
            code.add(x86::ecx, s32(section.ram_address));
        }
        const Label outside = code.newLabel();
        switch_ends.push_back({outside, table.jump_address, table.address});
        SwitchTable entries{code.newLabel(), outside, std::vector<Label>((highest - lowest) / 4 + 1, outside)};
        const Block& block = block_at(current);
        for (std::size_t i = 0; i < table.entries.size(); ++i) {
            Label& label = entries.entries[(table.entries[i] - lowest) / 4];
            if (label == outside) label = way_to(block.cases[i]);
        }
        code.sub(x86::ecx, s32(lowest));
        code.ror(x86::ecx, 2);  // an odd address becomes a large number
        code.cmp(x86::ecx, s32(entries.entries.size()));
        code.jae(outside);
        code.lea(rax, x86::ptr(entries.label));
        code.movsxd(rcx, x86::dword_ptr(rax, rcx, 2));
        code.add(rax, rcx);
        code.jmp(rax);
        switch_tables.push_back(std::move(entries));
    }

    // Instructions.

    void run(const Instruction& in)
    {
        if (in.is_hooked) call_host(assembly.inputs.instruction_hooks.at(address_of(in)));
        const bool has_effect = in.output != 0 || in.operation < Add || in.operation >= Store;
        if (!has_effect) return;
        switch (in.operation) {
        case Nothing: return;
        case Unknown: return refuse(print("Unhandled instruction: %s", in.name));
        case Add:
        case Subtract:
        case And:
        case Or:
        case Xor:
        case Nor: return calculate(in);
        case Less:
        case LessUnsigned: return set_less(in);
        case ShiftLeft:
        case ShiftRight:
        case ShiftRightSigned: return shift(in);
        case LoadUpper:
            if (is_relocated(in)) load_relocated(in, rax);
            else code.mov(x86::eax, in.word << 16);
            return write(in.output, rax);
        case Multiply:
        case MultiplyUnsigned: return multiply(in);
        case Divide:
        case DivideUnsigned: return divide(in);
        case Load: return load_memory(in);
        case Store: return store_memory(in);
        case LoadLeft:
        case LoadRight:
        case StoreLeft:
        case StoreRight: return merge(in);
        case MoveToFloat: return move_to_float(in);
        case MoveFromFloat: return move_from_float(in);
        case AddFloat:
        case SubtractFloat:
        case MultiplyFloat:
        case DivideFloat: return calculate_floats(in);
        case SquareRoot: return take_root(in);
        case Absolute:
        case Negate: return set_sign(in);
        case MoveFloat: return move_float(in);
        case Convert: return convert(in);
        case Truncate:
        case Round:
        case Ceiling:
        case Floor: return round(in);
        case EqualFloat:
        case LessFloat:
        case LessEqualFloat:
        case NeverFloat: return compare_floats(in);
        case ReadStatus:
        case WriteStatus:
        case ReadFloatControl:
        case WriteFloatControl: return access_control(in);
        case SystemCall: return fail(print("%s made a system call at 0x%08X", function.name.c_str(), address_of(in)));
        case Break: code.mov(x86::edi, address_of(in)); return void(code.call(imm(guest::do_break)));
        default: __builtin_unreachable();
        }
    }

    u32 address_of(const Instruction& in) const { return flow.address + 4 * u32(&in - flow.instructions.data()); }

    void run_with_slot(u32 index)
    {
        const Instruction& in = flow.instructions[index];
        const Instruction* const slot = flow.slot_of(index);
        const u32 address = address_of(in);
        if (in.is_hooked) call_host(assembly.inputs.instruction_hooks.at(address));
        if (in.links) return branch_and_link(in, slot, address);
        if (in.is_always()) {
            if (in.target(address) == address) call_host(assembly.inputs.pause_thread);
            return run_slot(slot);
        }
        if (in.is_branch()) return branch(in, slot);
        if (in.operation == JumpRegister) return jump_to_register(in, slot, index);
        if (in.operation == CallRegister) return call_register(in, slot);
        run_slot(slot);
        call_address(in.target(address), in.relocation);
    }

    void write_exit(const Block& block)
    {
        const bool is_reference = block.exit_relocation && block.exit_relocation->is_reference_symbol;
        if (context.use_lookup_for_all_calls || is_reference || !find_functions(block.exit, block.exit_relocation).empty()) {
            flush();
            return leave_for(prepare_call(block.exit, block.exit_relocation));
        }
        if (block.exit == function.end()) return fail(print("%s ran past its end", function.name.c_str()));
        const auto& all = flow.instructions;
        const auto leads_there = [&](const Instruction& in) {
            return (in.is_branch() || in.operation == Jump) && in.target(address_of(in)) == block.exit;
        };
        const u32 address = address_of(*std::ranges::find_if(all, leads_there));
        refuse(print("Unhandled branch in %s at 0x%08X to 0x%08X", function.name.c_str(), address, block.exit));
    }

    void write_block(const Block& block)
    {
        code.bind(labels[std::size_t(current)]);
        allocation = &flow.allocations[block.loop];
        held = {block.held, block.dirty};
        if (block.first == block.end) return write_exit(block);
        next = block.next;
        for (u32 i = block.first; i < block.end; ++i) {
            if (!flow.instructions[i].has_delay_slot()) run(flow.instructions[i]);
            else run_with_slot(i++);
        }
        if (next >= 0) go_on(next);
    }

    void write_rest()
    {
        for (std::size_t i = 0; i < detours.size(); ++i) {
            const Detour detour = detours[i];
            code.bind(detour.label);
            allocation = detour.allocation;
            held = detour.held;
            suit(detour.from, detour.to);
            code.jmp(labels[std::size_t(detour.to)]);
        }
        for (const SwitchEnd& end : switch_ends) {
            code.bind(end.label);
            code.lea(x86::rdi, x86::ptr(text_label(function.name)));
            code.mov(x86::esi, end.jump_address);
            code.mov(x86::edx, end.table);
            code.call(imm(guest::switch_error));
        }
        for (const auto& [label, text] : unbound_texts) {
            code.bind(label);
            code.push(x86::rbp);
            fail(text);
        }
        for (const auto& [label, text] : texts) {
            code.bind(label);
            code.embed(text.c_str(), text.size() + 1);
        }
        for (const SwitchTable& table : switch_tables) {
            code.align(AlignMode::kData, 4);
            code.bind(table.label);
            for (const Label& entry : table.entries) code.embedLabelDelta(entry, table.label, 4);
        }
    }

public:
    FunctionCode(Assembly& assembly, const TranslationContext& context, std::size_t index, const Flow& flow)
        : assembly(assembly),
          context(context),
          function(context.functions[index]),
          function_index(index),
          flow(flow),
          code(assembly.code)
    {}

    void write_all()
    {
        code.bind(function_label(function_index));
        enter_frame(code);
        code.mov(registers, x86::rsi);
        code.lea(memory, x86::ptr(x86::rdi, s32(guest::memory_start)));
        const auto may_wait = [](const Block& block) { return block.wait == Block::Wait::Perhaps; };
        if (std::ranges::any_of(flow.blocks, may_wait)) code.mov(x86::dword_ptr(x86::rsp, frame_patience), patience);
        run_hook(assembly.inputs.entry_hooks);

        for (std::size_t i = 0; i < flow.blocks.size(); ++i) labels.push_back(code.newLabel());
        suit(-1, 0);
        for (; current < s32(flow.blocks.size()); ++current) write_block(block_at(current));
        write_rest();
    }
};

}

// Where the tables lie and how long they are. Without entries a jump leads out of the function.
static bool read_tables(std::vector<JumpTable>& tables, const TranslationContext& context, const FunctionInfo& function)
{
    const SectionInfo* home = &context.sections[function.section_index];
    const auto lies_in = [](const SectionInfo& section, u32 address) { return address - section.ram_address < section.size; };
    for (JumpTable& table : tables) {
        u32 distance = function.rom_address - function.address;
        if (!lies_in(*home, table.address)) {
            const auto other = std::ranges::find_if(context.sections, [&](const SectionInfo& section) {
                const bool overlaps = lies_in(section, home->ram_address) || lies_in(*home, section.ram_address);
                return !overlaps && lies_in(section, table.address);
            });
            if (other != context.sections.end()) distance = other->rom_address - other->ram_address;
        }
        read_entries(table, tables, context.rom, distance, function.address, function.end());
        if (!table.entries.empty() || context.use_lookup_for_all_calls) continue;
        std::printf("Failed to determine size of jump table at 0x%08X for instruction at 0x%08X\n", table.address,
                    table.jump_address);
        return false;
    }
    std::erase_if(tables, [](const JumpTable& table) { return table.entries.empty(); });
    return true;
}

bool write_function(Assembly& assembly, const TranslationContext& context, std::size_t index)
{
    const FunctionInfo& function = context.functions[index];
    const auto& relocations = context.sections[function.section_index].relocations;
    std::vector<Instruction> instructions;
    instructions.reserve(function.words.size());
    for (u32 address = function.address; const u32 word : function.words) {
        Instruction& in = instructions.emplace_back(decode(__builtin_bswap32(word)));
        const auto relocation = std::ranges::lower_bound(relocations, address, {}, &RelocationInfo::address);
        if (relocation != relocations.end() && relocation->address == address) in.relocation = &*relocation;
        in.is_hooked = assembly.inputs.instruction_hooks.contains(address);
        address += 4;
    }
    auto tables = find_jump_tables(instructions, function.address, context.use_lookup_for_all_calls);
    if (!tables || !read_tables(*tables, context, function)) {
        std::fprintf(stderr, "Failed to analyze %s\n", function.name.c_str());
        return false;
    }
    const Flow flow = analyze_flow(std::move(instructions), function.address, std::move(*tables));
    FunctionCode(assembly, context, index, flow).write_all();
    if (assembly.failed) std::fprintf(stderr, "Failed to translate %s\n", function.name.c_str());
    return !assembly.failed;
}

}
