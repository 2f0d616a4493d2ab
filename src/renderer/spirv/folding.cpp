/*
 * Computes the result of one integer or logical instruction from operands that are already known,
 * all of them carried as plain 32-bit patterns. An empty result means that the instruction can't
 * be replaced by a constant.
 */
#include "renderer/spirv/folding.h"

namespace Vantor {

std::optional<u32> fold(spv::Op opcode, const std::array<u32, 3>& operands)
{
    using namespace spv;
    const auto [a, b, c] = operands;
    const s32 signedA = s32(a), signedB = s32(b);
    // C++ leaves shifts by 32 or more undefined, so only the low five bits count: 33 shifts by 1.
    const u32 shift = b % 32;
    switch (opcode) {
    case OpConstantTrue: return true;
    case OpConstantFalse: return false;
    case OpBitcast: return a;
    case OpIAdd: return a + b;
    case OpISub: return a - b;
    case OpIMul: return a * b;
    case OpUDiv:
        if (b == 0) return {};
        return a / b;
    case OpSDiv:
        // INT32_MIN / -1 would be 2147483648, which no s32 holds, and the division may trap.
        if (b == 0 || (signedA == INT32_MIN && signedB == -1)) return {};
        return signedA / signedB;
    case OpLogicalEqual: return bool(a) == bool(b);
    case OpLogicalNotEqual: return bool(a) != bool(b);
    case OpLogicalOr: return a || b;
    case OpLogicalAnd: return a && b;
    case OpLogicalNot: return !a;
    case OpSelect: return a ? b : c;
    case OpIEqual: return a == b;
    case OpINotEqual: return a != b;
    case OpUGreaterThan: return a > b;
    case OpUGreaterThanEqual: return a >= b;
    case OpULessThan: return a < b;
    case OpULessThanEqual: return a <= b;
    case OpSGreaterThan: return signedA > signedB;
    case OpSGreaterThanEqual: return signedA >= signedB;
    case OpSLessThan: return signedA < signedB;
    case OpSLessThanEqual: return signedA <= signedB;
    case OpShiftRightLogical: return a >> shift;
    // Copies of the sign bit move in: 0x80000000 shifted by 4 gives 0xF8000000.
    case OpShiftRightArithmetic: return signedA >> shift;
    case OpShiftLeftLogical: return a << shift;
    case OpBitwiseOr: return a | b;
    case OpBitwiseXor: return a ^ b;
    case OpBitwiseAnd: return a & b;
    case OpNot: return ~a;
    default: return {};
    }
}

}
