// Makes shaders of a template, a SPIR-V module with specialisation constants. The template is analysed once, so that each shader
// takes only one pass over it. README.md says what a template may hold.
#pragma once

#include "renderer/spirv/opcodes.h"

#include <vector>

namespace Vantor {

struct SpecConstant {
    u32 specId;
    std::vector<u32> values;  // its words, the lowest first
};

// What fails says why in the log. After `parse`, threads may share it.
class SpirvOptimizer {
public:
    // Called once. The words outlive the optimiser.
    [[nodiscard]] bool parse(std::span<const u32> module);

    // Fixes the constants, and with `optimize` removes the names and all code that can't run with them. Those that get no value
    // are left to the driver.
    [[nodiscard]] bool specialize(std::span<const SpecConstant> constants, std::vector<u32>& out, bool optimize = true) const;

private:
    friend class Specialization;

    // Instructions, blocks and edges are known by their indices.
    static constexpr u32 none = 0xFFFFFFFF;

    struct Instruction {
        u32 wordIndex, block, firstEdge = none;
    };

    // It leads to an instruction that must be evaluated after the one in whose list it stands.
    struct Edge {
        u32 instruction, nextEdge;
    };

    struct Block {
        u32 label, terminator = none;
        u32 loopHeader = none;  // the label of the outermost loop around it
    };

    struct ConstantPlace {
        u32 constantInstruction = none, decorationInstruction = none;
    };

    bool parseWords();
    bool addInstruction(u32 wordIndex);
    void findLoops();
    bool buildGraph();
    bool linkOperands(u32 index);
    bool linkBlocks(u32 index);
    void noteConstant(u32 index);
    void addEdge(u32 from, u32 to);
    bool sortInstructions();

    std::span<const u32> wordsOf(u32 index) const
    {
        return words.subspan(instructions[index].wordIndex, wordCountOf(words[instructions[index].wordIndex]));
    }
    spv::Op opcodeAt(u32 index) const { return opcodeOf(wordsOf(index)[0]); }
    u32 definitionOf(u32 id) const { return id < resultIndices.size() ? resultIndices[id] : none; }

    // The graph leaves such branches out: they don't keep a loop alive.
    bool leadsBack(u32 branch, u32 label) const
    {
        return blocks[instructions[branch].block].loopHeader <= label && label < branch;
    }

    std::span<const u32> words;
    std::vector<Instruction> instructions;
    std::vector<Edge> edges;
    std::vector<Block> blocks;
    std::vector<u32> inDegrees, outDegrees;    // of each instruction
    std::vector<u32> branchCounts;             // of each block: the branches that lead to it
    std::vector<u32> order;                    // in which instructions are evaluated
    std::vector<u32> resultIndices;            // of each id: the instruction that defines it
    std::vector<ConstantPlace> specConstants;  // of each SpecId
    std::vector<u32> decorations, phis;
    u32 switchConstantId = none;  // any integer, for switches that have only one way left
};

}
