// Makes shaders of a template, a SPIR-V module with specialisation constants. The template is analysed once, so that each shader
// takes only one pass over it. README.md says what a template may hold.
#pragma once

#include "renderer/spirv/opcodes.h"

#include <vector>

namespace Vantor {

struct SpecConstant {
    uint32_t specId;
    std::vector<uint32_t> values;  // its words, the lowest first
};

// What fails says why in the log. After `parse`, threads may share it.
class SpirvOptimizer {
public:
    // Called once. The words outlive the optimiser.
    [[nodiscard]] bool parse(std::span<const uint32_t> module);

    // Fixes the constants, and with `optimize` removes the names and all code that can't run with them. Those that get no value
    // are left to the driver.
    [[nodiscard]] bool specialize(std::span<const SpecConstant> constants, std::vector<uint32_t>& out,
                                  bool optimize = true) const;

private:
    friend class Specialization;

    // Instructions, blocks and edges are known by their indices.
    static constexpr uint32_t none = 0xFFFFFFFF;

    struct Instruction {
        uint32_t wordIndex, block, firstEdge = none;
    };

    // It leads to an instruction that must be evaluated after the one in whose list it stands.
    struct Edge {
        uint32_t instruction, nextEdge;
    };

    struct Block {
        uint32_t label, terminator = none;
        uint32_t loopHeader = none;  // the label of the outermost loop around it
    };

    struct ConstantPlace {
        uint32_t constantInstruction = none, decorationInstruction = none;
    };

    bool parseWords();
    bool addInstruction(uint32_t wordIndex);
    void findLoops();
    bool buildGraph();
    bool linkOperands(uint32_t index);
    bool linkBlocks(uint32_t index);
    void noteConstant(uint32_t index);
    void addEdge(uint32_t from, uint32_t to);
    bool sortInstructions();

    std::span<const uint32_t> wordsOf(uint32_t index) const
    {
        return words.subspan(instructions[index].wordIndex, wordCountOf(words[instructions[index].wordIndex]));
    }
    spv::Op opcodeAt(uint32_t index) const { return opcodeOf(wordsOf(index)[0]); }
    uint32_t definitionOf(uint32_t id) const { return id < resultIndices.size() ? resultIndices[id] : none; }

    // The graph leaves such branches out: they don't keep a loop alive.
    bool leadsBack(uint32_t branch, uint32_t label) const
    {
        return blocks[instructions[branch].block].loopHeader <= label && label < branch;
    }

    std::span<const uint32_t> words;
    std::vector<Instruction> instructions;
    std::vector<Edge> edges;
    std::vector<Block> blocks;
    std::vector<uint32_t> inDegrees, outDegrees;  // of each instruction
    std::vector<uint32_t> branchCounts;           // of each block: the branches that lead to it
    std::vector<uint32_t> order;                  // in which instructions are evaluated
    std::vector<uint32_t> resultIndices;          // of each id: the instruction that defines it
    std::vector<ConstantPlace> specConstants;     // of each SpecId
    std::vector<uint32_t> decorations, phis;
    uint32_t switchConstantId = none;  // any integer, for switches that have only one way left
};

}
