// What the optimiser knows of SPIR-V's instructions.
#pragma once

#include "base/numbers.h"

#define SPV_ENABLE_UTILITY_CODE
#include <spirv/unified1/spirv.hpp>

#include <span>

namespace Vantor {

constexpr u32 spirvHeaderWords = 5;

// The first word of an instruction.
constexpr spv::Op opcodeOf(u32 word) { return spv::Op(word & spv::OpCodeMask); }
constexpr u32 wordCountOf(u32 word) { return word >> spv::WordCountShift; }
constexpr u32 firstWord(spv::Op opcode, u32 wordCount) { return wordCount << spv::WordCountShift | opcode; }

constexpr bool endsBlock(spv::Op opcode) { return opcode >= spv::OpBranch && opcode <= spv::OpUnreachable; }

bool isSupported(spv::Op opcode);
const char* opcodeName(spv::Op opcode);

// In which word an instruction has the id of its result: 0 without one, and 2 when the result's type comes first.
u32 resultWord(spv::Op opcode);

// Where ids of one kind stand in an instruction.
struct OperandLayout {
    static constexpr u16 all = 0xFFFF, nothing = 0xFFFF;

    u16 firstWord = 0, count = 0, stride = 1;
    u16 skipped = nothing;  // the place of a literal among them
    bool skipsString = false;
};

OperandLayout operandLayout(spv::Op opcode);  // the values and types that it reads, apart from its result's type
OperandLayout labelLayout(spv::Op opcode);    // the blocks that a branch or a merge instruction names

template <class Visit> void forEachId(std::span<const u32> instruction, const OperandLayout& layout, const Visit& visit)
{
    for (u32 word = layout.firstWord, place = 0; word < instruction.size() && place < layout.count; ++place) {
        if (place != layout.skipped) visit(instruction[word]);
        else if (layout.skipsString)  // only the last word of a string has no letter in its highest byte
            while (word + 1 < instruction.size() && instruction[word] >> 24 != 0) ++word;
        word += layout.stride;
    }
}

template <class Visit> void forEachOperand(std::span<const u32> instruction, const Visit& visit)
{
    forEachId(instruction, operandLayout(opcodeOf(instruction[0])), visit);
}

template <class Visit> void forEachLabel(std::span<const u32> instruction, const Visit& visit)
{
    forEachId(instruction, labelLayout(opcodeOf(instruction[0])), visit);
}

}
