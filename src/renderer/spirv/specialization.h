// The making of one shader. It works on a copy of the template, in which every instruction keeps its place to the end: what is
// removed is marked, and what is rewritten only gets shorter.
#pragma once

#include "renderer/spirv/optimizer.h"

#include <optional>

namespace Vantor {

// A thread has one at a time.
class Specialization {
public:
    Specialization(const SpirvOptimizer& optimizer, std::vector<u32>& out);

    bool run(std::span<const SpecConstant> constants, bool optimize);

private:
    struct Value {
        enum State : u32 { Unsolved, Known, Varying } state = Unsolved;
        u32 number = 0;
    };

    // A block is named by branches, and by the merge instruction of the construct that it ends.
    struct BlockEdge {
        u32 label;
        bool isBranch;
    };

    // Each thread keeps its memory for the next shader.
    struct Scratch {
        std::vector<u32> predecessorCounts;  // of each label: the edges of both kinds that are left
        std::vector<u32> branchCounts;       // of each block
        std::vector<u32> useCounts;          // of each instruction
        std::vector<Value> values;           // of each id
        std::vector<u32> releasedValues;     // ids that have lost a user
        std::vector<BlockEdge> releasedEdges;
    };

    bool patch(const SpecConstant& constant);
    bool evaluate(u32 index);
    bool evaluatePhi(u32 index);
    std::optional<u32> readInteger(std::span<const u32> constant) const;
    void foldBranch(u32 index, bool condition);
    void foldSwitch(u32 index, u32 selector);
    bool resolvePhi(u32 index);
    bool leadsTo(u32 parent, u32 label) const;
    void releaseBlockEdges();
    void emptyBlock(const SpirvOptimizer::Block& block);
    void releaseValues();
    void compact(bool stripsNames);

    const SpirvOptimizer::Block& blockOf(u32 label) const;
    std::span<u32> wordsOf(u32 index) const;
    bool isRemoved(u32 index) const;
    void remove(u32 index);
    void removeWithOperands(u32 index);
    void rewrite(u32 index, spv::Op opcode, std::initializer_list<u32> operands);

    static thread_local Scratch scratchOfThread;

    const SpirvOptimizer& source;
    std::vector<u32>& out;
    Scratch& scratch = scratchOfThread;
};

}
