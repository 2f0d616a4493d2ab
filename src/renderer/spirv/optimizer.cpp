/*
 * Reads a SPIR-V module into a graph of its instructions and orders them so that each comes after
 * what it depends on. Parsing goes in three steps, each relying on the one before: the words are
 * split into instructions and blocks, edges are drawn from definitions to users and along
 * branches, and the graph is sorted by level. The first failure is logged and ends the parse.
 * Specialisation then works from the finished result without changing it.
 */
#include "renderer/spirv/optimizer.h"

#include "base/log.h"
#include "renderer/spirv/specialization.h"

#include <algorithm>
#include <numeric>

namespace Vantor {

// The major version is in the third byte and the minor one in the second, so this is 1.6.
constexpr u32 newestVersion = 0x10600;
constexpr u32 versionWord = 1, boundWord = 3;

// Gives false, so that a caller can log and fail in one return statement.
static bool refuse(const char* message)
{
    base::log("%s", message);
    return false;
}

static bool refuseId(const char* kind, u32 id)
{
    base::log("SPIR-V Parsing error. Invalid %s ID: %u.", kind, id);
    return false;
}

bool SpirvOptimizer::parse(std::span<const u32> module)
{
    words = module;
    // Ids may be used before their definition, as in forward branches, so all results must be
    // indexed before any edge is drawn.
    return parseWords() && buildGraph() && sortInstructions();
}

bool SpirvOptimizer::specialize(std::span<const SpecConstant> constants, std::vector<u32>& out, bool optimize) const
{
    return Specialization(*this, out).run(constants, optimize);
}

bool SpirvOptimizer::parseWords()
{
    // Must come first: the checks below read header words by fixed index.
    if (words.size() < spirvHeaderWords) return refuse("Not enough words in SPIR-V.");
    if (words[0] != spv::MagicNumber) return refuse("Invalid SPIR-V Magic Number on header.");
    if (words[versionWord] > newestVersion) {
        base::log("SPIR-V Version is too new for the library. Max version for the library is 0x%X.", newestVersion);
        return false;
    }
    const u32 bound = words[boundWord];
    instructions.reserve(bound);
    edges.reserve(bound);
    // Ids are below the bound, so they can index this directly; none marks an id that nothing has
    // defined.
    resultIndices.assign(bound, none);
    for (u32 wordIndex = spirvHeaderWords; wordIndex < words.size(); wordIndex += wordCountOf(words[wordIndex]))
        if (!addInstruction(wordIndex)) return false;
    return true;
}

bool SpirvOptimizer::addInstruction(u32 wordIndex)
{
    const spv::Op opcode = opcodeOf(words[wordIndex]);
    const u32 wordCount = wordCountOf(words[wordIndex]), result = resultWord(opcode);
    // Also refuses a count of 0, with which the loop in parseWords would never move on. The
    // subtraction can't wrap, because wordIndex lies within the module.
    if (wordCount <= result || wordCount > words.size() - wordIndex) {
        base::log("SPIR-V Parsing error. Invalid Word Count: %u.", wordCount);
        return false;
    }
    const u32 index = u32(instructions.size());
    if (result) {
        const u32 id = words[wordIndex + result];
        if (id >= resultIndices.size()) return refuseId("Result", id);
        resultIndices[id] = index;
    }
    if (opcode == spv::OpDecorate || opcode == spv::OpMemberDecorate) decorations.push_back(index);
    if (opcode == spv::OpPhi) phis.push_back(index);
    if (opcode == spv::OpLabel) blocks.push_back({index});
    // Tested after a label has opened its block and before a terminator closes it, so both belong
    // to the block. What follows a terminator belongs to none until the next label.
    const bool isInBlock = !blocks.empty() && blocks.back().terminator == none;
    if (isInBlock && endsBlock(opcode)) blocks.back().terminator = index;
    instructions.push_back({wordIndex, isInBlock ? u32(blocks.size() - 1) : none});
    return true;
}

// A loop reaches from its header to its merge block.
void SpirvOptimizer::findLoops()
{
    u32 header = none, end = 0;
    for (Block& block : blocks) {
        if (block.label >= end) header = none;
        // The merge instruction stands directly before the branch. While a header is set, inner
        // loops are not looked at, so their blocks keep the outermost header. With a header
        // labelled at 10 and its merge block at 40, labels 10 to 39 get header 10, and 40 is
        // judged anew.
        if (header == none && block.terminator != none && opcodeAt(block.terminator - 1) == spv::OpLoopMerge) {
            header = block.label;
            forEachLabel(wordsOf(block.terminator - 1), [&](u32 id) { end = std::max(end, definitionOf(id)); });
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
    for (u32 index = 0; index < instructions.size(); ++index) {
        // Has to precede the linking: an unsupported opcode has an empty layout, and its
        // dependencies would go missing silently.
        if (!isSupported(opcodeAt(index))) {
            base::log("%s is not supported yet.", opcodeName(opcodeAt(index)));
            return false;
        }
        if (!linkOperands(index) || !linkBlocks(index)) return false;
        // Comes after linkOperands, which has checked the ids that noteConstant looks up.
        noteConstant(index);
        hasSwitch |= opcodeAt(index) == spv::OpSwitch;
    }
    if (hasSwitch && switchConstantId == none)
        return refuse("Unable to find an OpConstantInt to use as replacement for switches. "
                      "Adding this instruction automatically is not supported yet.");
    return true;
}

bool SpirvOptimizer::linkOperands(u32 index)
{
    const auto link = [&](const char* kind, u32 id) {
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
    // Once one id has failed the rest are no longer linked, so only the first is logged.
    forEachOperand(wordsOf(index), [&](u32 id) { isValid = isValid && link("Operand", id); });
    return isValid;
}

// A block's label comes after all branches to it, and before its phis and its own branch. So whether a block can run is settled
// before a phi asks.
bool SpirvOptimizer::linkBlocks(u32 index)
{
    const spv::Op opcode = opcodeAt(index);
    const u32 block = instructions[index].block;
    // Ties the phi and the terminator to their label, which gives the order described above.
    if (block != none && (opcode == spv::OpPhi || endsBlock(opcode))) addEdge(blocks[block].label, index);

    const auto isLabel = [&](u32 id) {
        const u32 label = definitionOf(id);
        return label != none && opcodeAt(label) == spv::OpLabel && blocks[instructions[label].block].terminator != none;
    };
    bool isValid = true;
    if (opcode == spv::OpPhi) {
        // Word 3 holds the first value and word 4 the block it comes from, so the parents are in
        // words 4, 6, 8 and so on.
        constexpr OperandLayout parents{4, OperandLayout::all, 2};
        forEachId(wordsOf(index), parents, [&](u32 id) {
            isValid = isValid && (isLabel(id) || refuseId("Parent", id));
            if (isValid) addEdge(resultIndices[id], index);
        });
    }
    forEachLabel(wordsOf(index), [&](u32 id) {
        isValid = isValid && ((block != none && isLabel(id)) || refuseId("Operand", id));
        // An edge back to an earlier point would close a cycle, and sortInstructions would refuse
        // the module.
        if (!isValid || leadsBack(index, resultIndices[id])) return;
        addEdge(index, resultIndices[id]);
        // Merge instructions get an edge too, but only real branches count here. A conditional
        // branch with the same target twice counts as two.
        branchCounts[instructions[resultIndices[id]].block] += endsBlock(opcode);
    });
    return isValid;
}

void SpirvOptimizer::noteConstant(u32 index)
{
    const std::span<const u32> instruction = wordsOf(index);
    const spv::Op opcode = opcodeAt(index);
    // Keeps the first integer constant of the module; buildGraph insists on one if there is a
    // switch.
    if (opcode == spv::OpConstant && switchConstantId == none && opcodeAt(resultIndices[instruction[1]]) == spv::OpTypeInt)
        switchConstantId = instruction[2];
    if (opcode == spv::OpDecorate && instruction.size() > 3 && instruction[2] == spv::DecorationSpecId) {
        const std::size_t specId = instruction[3];
        // The list is indexed by the specialisation id, so gaps stay as default entries: ids 0 and
        // 3 alone make it four long.
        if (specId >= specConstants.size()) specConstants.resize(specId + 1);
        specConstants[specId] = {resultIndices[instruction[1]], index};
    }
}

void SpirvOptimizer::addEdge(u32 from, u32 to)
{
    // Each instruction's edges form a linked list within one shared vector, newest first. The old
    // head must be stored before it is replaced. Using one operand twice adds two edges, which
    // sortInstructions counts down one by one.
    edges.push_back({to, instructions[from].firstEdge});
    instructions[from].firstEdge = u32(edges.size() - 1);
    ++outDegrees[from];
    ++inDegrees[to];
}

// An instruction's level is the length of the longest path to it.
bool SpirvOptimizer::sortInstructions()
{
    // The degrees are copied because the countdown uses them up, while the members must keep the
    // full counts.
    std::vector<u32> awaited = inDegrees, levels(instructions.size()), ready;
    for (u32 index = 0; index < instructions.size(); ++index)
        if (awaited[index] == 0) ready.push_back(index);
    std::size_t sorted = 0;
    for (; !ready.empty(); ++sorted) {
        const u32 from = ready.back();
        ready.pop_back();
        for (u32 edge = instructions[from].firstEdge; edge != none; edge = edges[edge].nextEdge) {
            const u32 to = edges[edge].instruction;
            // An instruction is taken only once all its sources are done, so its level is final by
            // then, whatever order the stack gives.
            levels[to] = std::max(levels[to], levels[from] + 1);
            if (--awaited[to] == 0) ready.push_back(to);
        }
    }
    // Instructions on a cycle, and those behind one, never get down to 0, so the count falls
    // short.
    if (sorted < instructions.size())
        return refuse("Sorting shader failed, possibly due to a cyclic dependency in the instruction graph "
                      "(possibly from loop operations).");
    order.resize(instructions.size());
    std::iota(order.begin(), order.end(), 0);
    // Being stable, this keeps the module's order within a level: levels 0, 1, 0 give the order 0,
    // 2, 1. Every edge leads to a higher level, so sources come before their users.
    std::ranges::stable_sort(order, {}, [&](u32 index) { return levels[index]; });
    return true;
}

}
