#include "translator/assembly.h"
#include "translator/register_code.h"

namespace N64Zarn {

using namespace asmjit;
using enum Operation;
namespace Inst = x86::Inst;

// Bytes and halfwords lie mirrored in their words.
static x86::Mem place_in_memory(RegisterCode& code, const Instruction& in, u32 mirror)
{
    const x86::Gp base = code.word(in.first, rcx);
    if (mirror == 0) return x86::ptr(memory_register, base, 0, in.immediate);
    code.lea(x86::ecx, x86::ptr(base, in.immediate));
    code.xor_(x86::ecx, mirror);
    return x86::ptr(memory_register, rcx);
}

static void load_memory(RegisterCode& code, const Instruction& in)
{
    const x86::Gp result = in.output < float_cell ? code.result_of(in.output) : rax;
    const auto place = [&](u32 mirror, u32 size) {
        x86::Mem mem = place_in_memory(code, in, mirror);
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
    case Type::Single: code.movss(x86::xmm0, place(0, 4)); return code.write_float(in.output, x86::xmm0, false);
    case Type::Double:
    case Type::Long:
        code.mov(rax, place(0, 8));
        code.rol(rax, 32);  // the high word lies first
        if (in.type == Type::Long) return code.write(in.output, rax, true);
        code.movq(x86::xmm0, rax);
        return code.write_float(in.output, x86::xmm0, true);
    case Type::Register: __builtin_unreachable();
    }
    code.write(in.output, result, in.type == Type::UnsignedWord);
}

static void store_memory(RegisterCode& code, const Instruction& in)
{
    if (in.type == Type::Single) {
        const x86::Xmm stored = code.float_value(in.second, x86::xmm0, false);
        return void(code.movss(place_in_memory(code, in, 0), stored));
    }
    if (is_whole(in.type)) {
        const x86::Mem place = place_in_memory(code, in, 0);
        if (in.type == Type::Double) code.movq(rax, code.float_value(in.second, x86::xmm0, true));
        else code.mov(rax, code.value(in.second, rax));
        code.rol(rax, 32);
        return void(code.mov(place, rax));
    }
    const u32 mirror = in.type == Type::Byte ? 3 : in.type == Type::Half ? 2 : 0;
    const x86::Mem place = place_in_memory(code, in, mirror);
    const x86::Gp stored = code.value(in.second, rax);
    if (in.type == Type::Byte) code.mov(place, stored.r8());
    else if (in.type == Type::Half) code.mov(place, stored.r16());
    else code.mov(place, stored.r32());
}

// Accesses to the part of a word that lies before or behind an address. rcx counts the bits that are left out.
static void merge(RegisterCode& code, const Instruction& in)
{
    const bool whole = in.type == Type::Long, is_left = in.operation == LoadLeft || in.operation == StoreLeft;
    const bool loads = in.is_load();
    const s32 last = whole ? 7 : 3;
    const auto size = [&](const x86::Gp& reg) { return part(reg, whole); };
    const auto swap_words = [&] {
        if (whole) code.rol(rax, 32);
    };
    const auto shift_by_rcx = [&](const x86::Gp& reg) {
        code.emit(is_left == loads ? Inst::kIdShl : Inst::kIdShr, size(reg), x86::cl);
    };

    code.lea(x86::ecx, x86::ptr(code.word(in.first, rcx), in.immediate));
    code.mov(x86::edx, x86::ecx);
    code.and_(x86::edx, ~last);
    code.and_(x86::ecx, last);
    if (!is_left) code.xor_(x86::ecx, last);
    code.shl(x86::ecx, 3);
    code.mov(size(rax), x86::ptr(memory_register, rdx));
    swap_words();
    if (loads) {
        shift_by_rcx(rax);
        code.mov(size(rdx), -1);
        shift_by_rcx(rdx);
        code.not_(size(rdx));
        const x86::Gp old = code.value(in.second, rcx);
        code.and_(size(rdx), size(old));
        code.or_(size(rax), size(rdx));
        return code.write(in.output, rax, whole);
    }
    code.mov(x86::dword_ptr(x86::rsp, frame_address), x86::edx);
    code.mov(size(rdx), -1);
    shift_by_rcx(rdx);
    code.not_(size(rdx));
    code.and_(size(rax), size(rdx));
    const x86::Gp stored = code.value(in.second, rdx);
    if (stored != rdx) code.mov(size(rdx), size(stored));
    shift_by_rcx(rdx);
    code.or_(size(rax), size(rdx));
    swap_words();
    code.mov(x86::ecx, x86::dword_ptr(x86::rsp, frame_address));
    code.mov(x86::ptr(memory_register, rcx), size(rax));
}

void write_memory_instruction(RegisterCode& code, const Instruction& in)
{
    if (in.operation == Load) load_memory(code, in);
    else if (in.operation == Store) store_memory(code, in);
    else merge(code, in);
}

}
