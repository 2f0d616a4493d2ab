#include "translator/register_code.h"

#include <utility>

namespace N64Zarn {

using namespace asmjit;
using enum Operation;
using x86::CondCode;
namespace Inst = x86::Inst;

static Inst::Id host_instruction(Operation operation)
{
    switch (operation) {
    case Add: return Inst::kIdAdd;
    case Subtract: return Inst::kIdSub;
    case And: return Inst::kIdAnd;
    case Or:
    case Nor: return Inst::kIdOr;
    case Xor: return Inst::kIdXor;
    case ShiftLeft: return Inst::kIdShl;
    case ShiftRight: return Inst::kIdShr;
    case ShiftRightSigned: return Inst::kIdSar;
    default: return Inst::kIdNone;
    }
}

// Of a result and an operand. Zero as an operand needs no calculation.
static void calculate(RegisterCode& code, const Instruction& in)
{
    const Inst::Id id = host_instruction(in.operation);
    const bool whole = in.type == Type::Long || (in.type == Type::Register && !code.words());
    const auto size = [whole](const x86::Gp& reg) { return part(reg, whole); };
    x86::Gp result = code.result_of(in.output);
    u8 first = in.first, second = in.second;

    const auto combine = [&](const auto& operand, const auto& sum) {
        const x86::Gp from = code.value(first, result);
        if (id == Inst::kIdAdd && from != result) return void(code.lea(size(result), sum(from)));
        code.move(result, from);
        code.emit(id, size(result), operand);
    };
    if (in.has_immediate) {
        if (first == 0 && in.operation != And) code.mov(size(result), in.immediate);
        else combine(imm(in.immediate), [&](const x86::Gp& from) { return x86::ptr(from, in.immediate); });
    } else {
        const bool is_first_replaced = second != 0 && result == code.result_of(second, rcx);
        if (in.operation != Subtract && (first == 0 || is_first_replaced)) std::swap(first, second);
        if (second == 0 && in.operation != And) code.move(result, code.value(first, result));
        else {
            const x86::Gp other = code.value(second, rcx);
            if (result == other && first != second) result = rax;
            combine(size(other), [&](const x86::Gp& from) { return x86::ptr(from, other); });
        }
    }
    if (in.operation == Nor) code.not_(size(result));
    code.write(in.output, result, whole);
}

void compare_integers(RegisterCode& code, const Instruction& in)
{
    const x86::Gp first = code.sized(code.value(in.first, rax));
    if (in.has_immediate) code.cmp(first, in.immediate);
    else if (in.second == 0) code.test(first, first);
    else code.cmp(first, code.sized(code.value(in.second, rcx)));
}

static void set_less(RegisterCode& code, const Instruction& in)
{
    compare_integers(code, in);
    code.set(in.operation == Less ? CondCode::kL : CondCode::kB, x86::al);
    const x86::Gp result = code.result_of(in.output);
    code.movzx(result.r32(), x86::al);
    code.write(in.output, result);
}

static void shift(RegisterCode& code, const Instruction& in)
{
    const bool whole = in.type == Type::Long;
    // As the console does: the upper half takes part.
    const bool takes_upper = whole || (in.operation == ShiftRightSigned && !code.words());
    const auto size = [&](const x86::Gp& reg) { return part(reg, takes_upper); };
    const Inst::Id id = host_instruction(in.operation);
    if (!in.has_immediate) {
        const x86::Gp count = code.value(in.second, rcx);
        if (count != rcx) code.mov(x86::ecx, count.r32());
        if (!whole) code.and_(x86::ecx, 31);
    }
    const x86::Gp result = code.result_of(in.output);
    code.move(result, code.value(in.first, result));
    if (!in.has_immediate) code.emit(id, size(result), x86::cl);
    else if (in.immediate != 0) code.emit(id, size(result), imm(in.immediate));
    code.write(in.output, result, whole);
}

static void multiply(RegisterCode& code, const Instruction& in)
{
    const bool whole = in.type == Type::Long;
    const auto size = [&](const x86::Gp& reg) { return part(reg, whole); };
    const x86::Gp second = code.value(in.second, rcx);
    const x86::Gp first = code.value(in.first, rax);
    if (first != rax) code.mov(size(rax), size(first));
    if (in.operation == Multiply) code.imul(size(second));
    else code.mul(size(second));
    code.write(low_product, rax, whole);
    code.write(high_product, rdx, whole);
}

// Dividing by zero doesn't stop the console.
static void divide(RegisterCode& code, const Instruction& in)
{
    const bool whole = in.type == Type::Long, is_signed = in.operation == Divide;
    const bool wide = whole || is_signed;  // so that no quotient of words is too large
    const auto size = [&](const x86::Gp& reg) { return part(reg, wide); };
    const auto take = [&](const x86::Gp& to, const x86::Gp& from) {
        if (!whole && is_signed) code.movsxd(to, from.r32());
        else if (to != from) code.mov(size(to), size(from));
    };
    take(rcx, code.value(in.second, rcx));
    take(rax, code.value(in.first, rax));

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
    code.write(low_product, rax, whole);
    code.write(high_product, rdx, whole);
}

void write_integer_instruction(RegisterCode& code, const Instruction& in)
{
    switch (in.operation) {
    case Less:
    case LessUnsigned: return set_less(code, in);
    case ShiftLeft:
    case ShiftRight:
    case ShiftRightSigned: return shift(code, in);
    case LoadUpper: code.mov(x86::eax, in.word << 16); return code.write(in.output, rax);
    case Multiply:
    case MultiplyUnsigned: return multiply(code, in);
    case Divide:
    case DivideUnsigned: return divide(code, in);
    default: return calculate(code, in);
    }
}

}
