// The making of one shader. It works on a copy of the template, in which every instruction keeps its place to the end: what is
// removed is marked, and what is rewritten only gets shorter.
#pragma once

#include "renderer/spirv/optimizer.h"

#include <optional>

namespace Vantor {

// A thread has one at a time.
class Specialization {
public:
    Specialization(const SpirvOptimizer& optimizer, std::vector<uint32_t>& out);

    bool run(std::span<const SpecConstant> constants, bool optimize);

private:
    struct Value {
        enum State : uint32_t { Unsolved, Known, Varying } state = Unsolved;
        uint32_t number = 0;
    };

    // A block is named by branches, and by the merge instruction of the construct that it ends.
    struct BlockEdge {
        uint32_t label;
        bool isBranch;
    };

    // Each thread keeps its memory for the next shader.
    struct Scratch {
        std::vector<uint32_t> predecessorCounts;  // of each label: the edges of both kinds that are left
        std::vector<uint32_t> branchCounts;       // of each block
        std::vector<uint32_t> useCounts;          // of each instruction
        std::vector<Value> values;                // of each id
        std::vector<uint32_t> releasedValues;     // ids that have lost a user
        std::vector<BlockEdge> releasedEdges;
    };

    bool patch(const SpecConstant& constant);
    bool evaluate(uint32_t index);
    bool evaluatePhi(uint32_t index);
    std::optional<uint32_t> readInteger(std::span<const uint32_t> constant) const;
    void foldBranch(uint32_t index, bool condition);
    void foldSwitch(uint32_t index, uint32_t selector);
    bool resolvePhi(uint32_t index);
    bool leadsTo(uint32_t parent, uint32_t label) const;
    void releaseBlockEdges();
    void emptyBlock(const SpirvOptimizer::Block& block);
    void releaseValues();
    void compact(bool stripsNames);

    const SpirvOptimizer::Block& blockOf(uint32_t label) const;
    std::span<uint32_t> wordsOf(uint32_t index) const;
    bool isRemoved(uint32_t index) const;
    void remove(uint32_t index);
    void removeWithOperands(uint32_t index);
    void rewrite(uint32_t index, spv::Op opcode, std::initializer_list<uint32_t> operands);

    static thread_local Scratch scratchOfThread;

    const SpirvOptimizer& source;
    std::vector<uint32_t>& out;
    Scratch& scratch = scratchOfThread;
};

}
