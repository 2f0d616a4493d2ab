/*
 * Answers where the ids stand within the words of an instruction, so that other code can walk a
 * module without knowing each opcode. A table built at compile time maps opcodes to the layout of
 * the values they read, and the same table decides what is supported. Labels have a layout of
 * their own, because they describe control flow and not data.
 */
#include "renderer/spirv/opcodes.h"

#include <array>
#include <initializer_list>
#include <optional>

namespace Vantor {

using namespace spv;

namespace {

// A range of opcodes with both ends included. The constructor from one opcode is implicit, so the
// lists below can mix single opcodes with pairs in braces.
struct Opcodes {
    Op first, last;

    constexpr Opcodes(Op only) : first(only), last(only) {}
    constexpr Opcodes(Op first, Op last) : first(first), last(last) {}
};

// An instruction's length has 16 bits, so this count never ends a walk before the instruction
// itself does.
constexpr u16 all = OperandLayout::all;

// The operands of every opcode that is supported.
constexpr auto layouts = [] {
    // An empty entry means unsupported, while a default layout means supported but without ids to
    // read.
    std::array<std::optional<OperandLayout>, OpCopyLogical + 1> table{};
    // The layouts give first word, count, stride, skipped place, and whether a string is skipped
    // there. With {3, all, 1, 2}, OpImageFetch has words 3 and 4 visited, word 5 at place 2 passed
    // over as a literal, and the walk goes on at word 6.
    const auto set = [&](OperandLayout layout, std::initializer_list<Opcodes> list) {
        for (const Opcodes& opcodes : list)
            for (u32 opcode = opcodes.first; opcode <= opcodes.last; ++opcode) table[opcode] = layout;
    };
    // clang-format off
    set({}, {OpUndef, OpSource, OpName, OpMemberName, OpExtension, OpExtInstImport, OpMemoryModel, OpCapability,
             {OpTypeVoid, OpTypeFloat}, OpTypeSampler, OpConstantTrue, OpConstantFalse, OpConstant, OpConstantNull,
             OpSpecConstant, OpFunctionParameter, OpFunctionEnd, {OpLoopMerge, OpBranch}, OpKill, OpReturn, OpUnreachable});
    set({1, 1}, {OpExecutionMode, OpDecorate, OpMemberDecorate, OpBranchConditional, OpSwitch, OpReturnValue});
    set({1, 2}, {OpStore});
    set({1, all, 1, 3}, {OpImageWrite});
    set({2, 1}, {OpTypeVector, OpTypeMatrix, OpTypeImage, OpTypeSampledImage, OpTypeRuntimeArray});
    set({2, 2}, {OpTypeArray});
    set({2, all}, {OpTypeStruct, OpTypeFunction});
    set({2, all, 1, 1, true}, {OpEntryPoint});
    set({3, 1}, {OpTypePointer, OpLoad, OpCompositeExtract, OpCopyObject, OpTranspose, OpImage, OpImageQueryLevels,
                 {OpConvertFToU, OpConvertUToF}, OpBitcast, OpSNegate, OpFNegate, OpAny, OpAll, OpLogicalNot, OpNot,
                 OpBitReverse, OpBitCount, OpDPdx, OpDPdy, OpFwidth, OpCopyLogical});
    set({3, 2}, {OpVectorShuffle, OpCompositeInsert, OpSampledImage, OpImageQuerySizeLod, {OpIAdd, OpSMulExtended},
                 {OpLogicalEqual, OpLogicalAnd}, {OpIEqual, OpFUnordGreaterThanEqual}, {OpShiftRightLogical, OpBitwiseAnd}});
    set({3, 3}, {OpSelect, OpBitFieldSExtract, OpBitFieldUExtract});
    set({3, 4}, {OpBitFieldInsert});
    set({3, all}, {OpConstantComposite, OpFunctionCall, OpAccessChain, OpCompositeConstruct});
    set({3, all, 2}, {OpPhi});
    set({3, all, 1, 1}, {OpExtInst});
    set({3, all, 1, 2}, {OpImageSampleImplicitLod, OpImageSampleExplicitLod, OpImageSampleProjImplicitLod,
                         OpImageSampleProjExplicitLod, OpImageFetch, OpImageRead});
    set({3, all, 1, 3}, {OpImageSampleDrefImplicitLod, OpImageSampleDrefExplicitLod, OpImageSampleProjDrefImplicitLod,
                         OpImageSampleProjDrefExplicitLod, OpImageGather, OpImageDrefGather});
    set({4, 1}, {OpFunction, OpVariable});
    // clang-format on
    return table;
}();

}

// The bound is tested first, since an opcode taken from a module can be any 16-bit number.
bool isSupported(Op opcode) { return opcode < layouts.size() && layouts[opcode]; }

const char* opcodeName(Op opcode)
{
    constexpr struct {
        u32 opcode;
        const char* name;
    } names[] = {
#include "renderer/spirv/opcode_names.inc"
    };
    for (const auto& each : names)
        if (each.opcode == opcode) return each.name;
    return "Unknown";
}

u32 resultWord(Op opcode)
{
    bool hasResult, hasType;
    HasResultAndType(opcode, &hasResult, &hasType);
    // OpStore gives 0, OpLabel 1, and OpLoad 2, as its type stands in word 1.
    return hasResult ? 1 + hasType : 0;
}

// The default layout has a count of 0, so walking an unsupported instruction visits nothing.
OperandLayout operandLayout(Op opcode) { return isSupported(opcode) ? *layouts[opcode] : OperandLayout{}; }

OperandLayout labelLayout(Op opcode)
{
    switch (opcode) {
    case OpBranch:
    case OpSelectionMerge: return {1, 1};
    case OpLoopMerge: return {1, 2};
    // Word 1 is the condition, which operandLayout covers; branch weights after the two labels are
    // not visited.
    case OpBranchConditional: return {2, 2};
    // The default label is in word 2, then literals and labels take turns: with one-word literals
    // the labels are in words 2, 4, 6.
    case OpSwitch: return {2, all, 2};
    default: return {};
    }
}

}
