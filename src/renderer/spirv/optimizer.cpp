#include "renderer/spirv/optimizer.h"

#include "base/log.h"
#include "renderer/spirv/specialization.h"

#include <algorithm>
#include <numeric>

namespace Vantor {

constexpr uint32_t newestVersion = 0x10600;
constexpr uint32_t versionWord = 1, boundWord = 3;

static bool refuse(const char* message)
{
    base::log("%s", message);
    return false;
}

static bool refuseId(const char* kind, uint32_t id)
{
    base::log("SPIR-V Parsing error. Invalid %s ID: %u.", kind, id);
    return false;
}

bool SpirvOptimizer::parse(std::span<const uint32_t> module)
{
    words = module;
    return parseWords() && buildGraph() && sortInstructions();
}

bool SpirvOptimizer::specialize(std::span<const SpecConstant> constants, std::vector<uint32_t>& out, bool optimize) const
{
    return Specialization(*this, out).run(constants, optimize);
}

bool SpirvOptimizer::parseWords()
{
    if (words.size() < spirvHeaderWords) return refuse("Not enough words in SPIR-V.");
    if (words[0] != spv::MagicNumber) return refuse("Invalid SPIR-V Magic Number on header.");
    if (words[versionWord] > newestVersion) {
        base::log("SPIR-V Version is too new for the library. Max version for the library is 0x%X.", newestVersion);
        return false;
    }
    const uint32_t bound = words[boundWord];
    instructions.reserve(bound);
    edges.reserve(bound);
    resultIndices.assign(bound, none);
    for (uint32_t wordIndex = spirvHeaderWords; wordIndex < words.size(); wordIndex += wordCountOf(words[wordIndex]))
        if (!addInstruction(wordIndex)) return false;
    return true;
}

bool SpirvOptimizer::addInstruction(uint32_t wordIndex)
{
    const spv::Op opcode = opcodeOf(words[wordIndex]);
    const uint32_t wordCount = wordCountOf(words[wordIndex]), result = resultWord(opcode);
    if (wordCount <= result || wordCount > words.size() - wordIndex) {
        base::log("SPIR-V Parsing error. Invalid Word Count: %u.", wordCount);
        return false;
    }
    const uint32_t index = uint32_t(instructions.size());
    if (result) {
        const uint32_t id = words[wordIndex + result];
        if (id >= resultIndices.size()) return refuseId("Result", id);
        resultIndices[id] = index;
    }
    if (opcode == spv::OpDecorate || opcode == spv::OpMemberDecorate) decorations.push_back(index);
    if (opcode == spv::OpPhi) phis.push_back(index);
    if (opcode == spv::OpLabel) blocks.push_back({index});
    const bool isInBlock = !blocks.empty() && blocks.back().terminator == none;
    if (isInBlock && endsBlock(opcode)) blocks.back().terminator = index;
    instructions.push_back({wordIndex, isInBlock ? uint32_t(blocks.size() - 1) : none});
    return true;
}

// A loop reaches from its header to its merge block.
void SpirvOptimizer::findLoops()
{
    uint32_t header = none, end = 0;
    for (Block& block : blocks) {
        if (block.label >= end) header = none;
        if (header == none && block.terminator != none && opcodeAt(block.terminator - 1) == spv::OpLoopMerge) {
            header = block.label;
            forEachLabel(wordsOf(block.terminator - 1), [&](uint32_t id) { end = std::max(end, definitionOf(id)); });
        }
        block.loopHeader = header;
    }
}

bool SpirvOptimizer::buildGraph()
{
    inDegrees.assign(instructions.size(), 0);
    outDegrees.assign(instructions.size(), 0);
    branchCounts.assign(blocks.size(), 0);
    findLoops();
    bool hasSwitch = false;
    for (uint32_t index = 0; index < instructions.size(); ++index) {
        if (!isSupported(opcodeAt(index))) {
            base::log("%s is not supported yet.", opcodeName(opcodeAt(index)));
            return false;
        }
        if (!linkOperands(index) || !linkBlocks(index)) return false;
        noteConstant(index);
        hasSwitch |= opcodeAt(index) == spv::OpSwitch;
    }
    if (hasSwitch && switchConstantId == none)
        return refuse("Unable to find an OpConstantInt to use as replacement for switches. "
                      "Adding this instruction automatically is not supported yet.");
    return true;
}

bool SpirvOptimizer::linkOperands(uint32_t index)
{
    const auto link = [&](const char* kind, uint32_t id) {
        if (id >= resultIndices.size()) return refuseId(kind, id);
        if (resultIndices[id] == none) {
            base::log("SPIR-V Parsing error. Result %u is not valid.", id);
            return false;
        }
        addEdge(resultIndices[id], index);
        return true;
    };
    const bool hasType = resultWord(opcodeAt(index)) == 2;
    bool isValid = !hasType || link("Type", wordsOf(index)[1]);
    forEachOperand(wordsOf(index), [&](uint32_t id) { isValid = isValid && link("Operand", id); });
    return isValid;
}

// A block's label comes after all branches to it, and before its phis and its own branch. So whether a block can run is settled
// before a phi asks.
bool SpirvOptimizer::linkBlocks(uint32_t index)
{
    const spv::Op opcode = opcodeAt(index);
    const uint32_t block = instructions[index].block;
    if (block != none && (opcode == spv::OpPhi || endsBlock(opcode))) addEdge(blocks[block].label, index);

    const auto isLabel = [&](uint32_t id) {
        const uint32_t label = definitionOf(id);
        return label != none && opcodeAt(label) == spv::OpLabel && blocks[instructions[label].block].terminator != none;
    };
    bool isValid = true;
    if (opcode == spv::OpPhi) {
        constexpr OperandLayout parents{4, OperandLayout::all, 2};
        forEachId(wordsOf(index), parents, [&](uint32_t id) {
            isValid = isValid && (isLabel(id) || refuseId("Parent", id));
            if (isValid) addEdge(resultIndices[id], index);
        });
    }
    forEachLabel(wordsOf(index), [&](uint32_t id) {
        isValid = isValid && ((block != none && isLabel(id)) || refuseId("Operand", id));
        if (!isValid || leadsBack(index, resultIndices[id])) return;
        addEdge(index, resultIndices[id]);
        branchCounts[instructions[resultIndices[id]].block] += endsBlock(opcode);
    });
    return isValid;
}

void SpirvOptimizer::noteConstant(uint32_t index)
{
    const std::span<const uint32_t> instruction = wordsOf(index);
    const spv::Op opcode = opcodeAt(index);
    if (opcode == spv::OpConstant && switchConstantId == none && opcodeAt(resultIndices[instruction[1]]) == spv::OpTypeInt)
        switchConstantId = instruction[2];
    if (opcode == spv::OpDecorate && instruction.size() > 3 && instruction[2] == spv::DecorationSpecId) {
        const std::size_t specId = instruction[3];
        if (specId >= specConstants.size()) specConstants.resize(specId + 1);
        specConstants[specId] = {resultIndices[instruction[1]], index};
    }
}

void SpirvOptimizer::addEdge(uint32_t from, uint32_t to)
{
    edges.push_back({to, instructions[from].firstEdge});
    instructions[from].firstEdge = uint32_t(edges.size() - 1);
    ++outDegrees[from];
    ++inDegrees[to];
}

// An instruction's level is the length of the longest path to it.
bool SpirvOptimizer::sortInstructions()
{
    std::vector<uint32_t> awaited = inDegrees, levels(instructions.size()), ready;
    for (uint32_t index = 0; index < instructions.size(); ++index)
        if (awaited[index] == 0) ready.push_back(index);
    std::size_t sorted = 0;
    for (; !ready.empty(); ++sorted) {
        const uint32_t from = ready.back();
        ready.pop_back();
        for (uint32_t edge = instructions[from].firstEdge; edge != none; edge = edges[edge].nextEdge) {
            const uint32_t to = edges[edge].instruction;
            levels[to] = std::max(levels[to], levels[from] + 1);
            if (--awaited[to] == 0) ready.push_back(to);
        }
    }
    if (sorted < instructions.size())
        return refuse("Sorting shader failed, possibly due to a cyclic dependency in the instruction graph "
                      "(possibly from loop operations).");
    order.resize(instructions.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](uint32_t index) { return levels[index]; });
    return true;
}

}
