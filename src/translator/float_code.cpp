/*
 * Writes the PC's instructions for the console's floating-point ones, with write_float_instruction
 * choosing the writer. Operands come from float_value, which may return another register than the
 * scratch one it is given, so sources mustn't be overwritten. Results are mostly built in xmm0 and
 * handed to write_float, with a flag for 64 bits or only the lower 32.
 */
#include "translator/register_code.h"

#include <utility>

namespace N64Zarn {

using namespace asmjit;
using enum Operation;
namespace Inst = x86::Inst;

static Inst::Id host_instruction(Operation operation, bool whole)
{
    switch (operation) {
    case AddFloat: return whole ? Inst::kIdAddsd : Inst::kIdAddss;
    case SubtractFloat: return whole ? Inst::kIdSubsd : Inst::kIdSubss;
    case MultiplyFloat: return whole ? Inst::kIdMulsd : Inst::kIdMulss;
    case DivideFloat: return whole ? Inst::kIdDivsd : Inst::kIdDivss;
    default: return Inst::kIdNone;
    }
}

static void calculate_floats(RegisterCode& code, const Instruction& in)
{
    const bool whole = in.type == Type::Double;
    const x86::Xmm second = code.float_value(in.second, x86::xmm1, whole);
    const x86::Xmm first = code.float_value(in.first, x86::xmm0, whole);
    const Allocation& allocation = *code.state().allocation;
    const Places place = allocation.bit(in.output);
    // A single result must leave the upper half of a wide place as it is.
    const bool keeps_upper = !whole && (allocation.wide & place);
    // Copying the first operand into the result would destroy the second if they share a register,
    // and movaps would also replace an upper half that has to stay. So a = b + a goes through
    // xmm0, while a = a + b works in place, where addss touches only the lower word.
    const bool in_place = place && in.output != in.second && (in.output == in.first || !keeps_upper);
    const x86::Xmm result = in_place ? RegisterCode::float_host(place) : x86::xmm0;
    if (result != first) code.movaps(result, first);
    code.emit(host_instruction(in.operation, whole), result, second);
    code.write_float(in.output, result, whole);
}

// Changes the sign, or takes it away.
static void set_sign(RegisterCode& code, const Instruction& in)
{
    const bool whole = in.type == Type::Double, negates = in.operation == Negate;
    const u64 sign = whole ? 1ull << 63 : 1ull << 31;
    // Negating flips the sign bit alone, which also turns 0 into -0. The absolute value keeps all
    // bits below it: for a single the mask is 0x7FFFFFFF.
    code.mov(rax, negates ? sign : sign - 1);
    code.movq(x86::xmm1, rax);
    const x86::Xmm from = code.float_value(in.first, x86::xmm0, whole);
    if (from != x86::xmm0) code.movaps(x86::xmm0, from);
    if (negates) code.xorps(x86::xmm0, x86::xmm1);
    else code.andps(x86::xmm0, x86::xmm1);
    code.write_float(in.output, x86::xmm0, whole);
}

static void take_root(RegisterCode& code, const Instruction& in)
{
    const bool whole = in.type == Type::Double;
    const x86::Xmm from = code.float_value(in.first, x86::xmm1, whole);
    if (whole) code.sqrtsd(x86::xmm0, from);
    else code.sqrtss(x86::xmm0, from);
    code.write_float(in.output, x86::xmm0, whole);
}

static void move_float(RegisterCode& code, const Instruction& in)
{
    // As the game does: the whole register moves.
    code.write_float(in.output, code.float_value(in.first, x86::xmm0, true), true);
}

static void convert(RegisterCode& code, const Instruction& in)
{
    const x86::Xmm from = code.float_value(in.first, x86::xmm1, is_whole(in.source));
    const bool from_integer = in.source == Type::Word || in.source == Type::Long;
    const bool whole = is_whole(in.type);
    if (from_integer) {
        const x86::Gp integer = part(rax, in.source == Type::Long);
        if (in.source == Type::Long) code.movq(rax, from);
        else code.movd(x86::eax, from);
        // The conversion writes only the lower part of xmm0, so without clearing it would depend
        // on the register's old content.
        code.xorps(x86::xmm0, x86::xmm0);
        if (whole) code.cvtsi2sd(x86::xmm0, integer);
        else code.cvtsi2ss(x86::xmm0, integer);
    } else if (in.type == Type::Double) code.cvtss2sd(x86::xmm0, from);
    else if (in.type == Type::Single) code.cvtsd2ss(x86::xmm0, from);
    else {
        const x86::Gp integer = part(rax, whole);  // takes the lowest number for what doesn't fit
        // These follow the PC's current rounding mode, unlike the cvtt forms in round, which cut
        // towards zero.
        if (in.source == Type::Double) code.cvtsd2si(integer, from);
        else code.cvtss2si(integer, from);
        // A 32-bit result has already cleared the upper half of rax, so moving all of it is fine
        // for both widths.
        code.movq(x86::xmm0, rax);
    }
    code.write_float(in.output, x86::xmm0, whole);
}

// To a word, whatever the rounding mode is. What doesn't fit becomes the lowest number.
static void round(RegisterCode& code, const Instruction& in)
{
    x86::Xmm from = code.float_value(in.first, x86::xmm0, in.source == Type::Double);
    if (in.source == Type::Single) {
        // Every single is exact as a double, so one path serves both types.
        code.cvtss2sd(x86::xmm0, from);
        from = x86::xmm0;
    }
    if (in.operation == Truncate) code.cvttsd2si(x86::eax, from);
    else {
        // The number is first cut towards zero with 64 bits, then corrected by comparing it with
        // the source.
        code.cvttsd2si(rax, from);
        code.cvtsi2sd(x86::xmm1, rax);
        if (in.operation == Round) {  // halves go away from zero
            // Twice the cut-off part, cut again, is the correction: 2.5 leaves 0.5, doubled 1, and
            // gives 3; -2.5 gives -3; 2.4 leaves 0.8, which becomes 0.
            code.movaps(x86::xmm2, from);
            code.subsd(x86::xmm2, x86::xmm1);
            code.addsd(x86::xmm2, x86::xmm2);
            code.cvttsd2si(x86::ecx, x86::xmm2);
            code.movsxd(rcx, x86::ecx);
            code.add(rax, rcx);
        } else if (in.operation == Ceiling) {
            // The carry is set when the cut number is below the source: 2.1 goes from 2 to 3, but
            // -2.1 stays at -2.
            code.ucomisd(x86::xmm1, from);
            code.adc(rax, 0);
        } else {
            // Here the carry means the source is below the cut number: -2.1 goes from -2 to -3,
            // and 2.1 stays at 2.
            code.ucomisd(from, x86::xmm1);
            code.sbb(rax, 0);
        }
        // Going back through a double makes the last conversion notice what exceeds 32 bits.
        // Taking eax directly would turn 4294967298 into 2.
        code.cvtsi2sd(x86::xmm0, rax);
        code.cvttsd2si(x86::eax, x86::xmm0);
    }
    code.movd(x86::xmm0, x86::eax);
    code.write_float(in.output, x86::xmm0, false);
}

// What isn't a number is neither equal nor less.
static void compare_floats(RegisterCode& code, const Instruction& in)
{
    const bool whole = in.source == Type::Double;
    x86::Xmm first = code.float_value(in.first, x86::xmm0, whole), second = code.float_value(in.second, x86::xmm1, whole);
    // Less is asked as greater with the operands exchanged: an unordered comparison sets the
    // carry, so seta and setae are false for it, where setb would be true.
    if (in.operation != EqualFloat) std::swap(first, second);
    if (whole) code.ucomisd(first, second);
    else code.ucomiss(first, second);
    switch (in.operation) {
    case EqualFloat:
        code.sete(x86::al);
        // Unordered operands set the zero flag as well, and only the parity flag tells them from
        // equal ones.
        code.setnp(x86::cl);
        code.and_(x86::al, x86::cl);
        break;
    case LessFloat: code.seta(x86::al); break;
    case LessEqualFloat: code.setae(x86::al); break;
    default: code.xor_(x86::eax, x86::eax);
    }
    code.movzx(x86::eax, x86::al);
    code.write(float_condition, rax);
}

static void move_to_float(RegisterCode& code, const Instruction& in)
{
    const x86::Gp from = code.value(in.first, rax);
    if (in.type == Type::Long) code.movq(x86::xmm0, from);
    else code.movd(x86::xmm0, from.r32());
    code.write_float(in.output, x86::xmm0, in.type == Type::Long);
}

static void move_from_float(RegisterCode& code, const Instruction& in)
{
    const bool whole = in.type == Type::Long;
    const x86::Xmm from = code.float_value(in.first, x86::xmm0, whole);
    const x86::Gp result = code.result_of(in.output);
    if (whole) code.movq(result, from);
    else code.movd(result.r32(), from);
    code.write(in.output, result, whole);
}

void write_float_instruction(RegisterCode& code, const Instruction& in)
{
    switch (in.operation) {
    case MoveToFloat: return move_to_float(code, in);
    case MoveFromFloat: return move_from_float(code, in);
    case AddFloat:
    case SubtractFloat:
    case MultiplyFloat:
    case DivideFloat: return calculate_floats(code, in);
    case SquareRoot: return take_root(code, in);
    case Absolute:
    case Negate: return set_sign(code, in);
    case MoveFloat: return move_float(code, in);
    case Convert: return convert(code, in);
    case Truncate:
    case Round:
    case Ceiling:
    case Floor: return round(code, in);
    // Whatever isn't named above is taken for a comparison, and one that compare_floats doesn't
    // know yields false. A new operation of another kind needs its own case here.
    default: return compare_floats(code, in);
    }
}

}
