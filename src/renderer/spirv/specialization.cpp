#include "renderer/spirv/specialization.h"

#include "base/log.h"
#include "renderer/spirv/folding.h"

#include <algorithm>
#include <utility>

namespace Vantor {

constexpr u32 removed = 0xFFFFFFFF;

// Where the operands of an instruction with a type and a result begin, and the cases of a switch.
constexpr u32 firstOperand = 3, firstCase = 3;

thread_local Specialization::Scratch Specialization::scratchOfThread;

Specialization::Specialization(const SpirvOptimizer& optimizer, std::vector<u32>& out) : source(optimizer), out(out)
{
    out.assign(source.words.begin(), source.words.end());
    scratch.predecessorCounts = source.inDegrees;
    scratch.branchCounts = source.branchCounts;
    scratch.useCounts = source.outDegrees;
    scratch.values.assign(source.resultIndices.size(), {});
    // Its other users may all be gone before the first switch needs it.
    if (source.switchConstantId != source.none) ++scratch.useCounts[source.resultIndices[source.switchConstantId]];
}

bool Specialization::run(std::span<const SpecConstant> constants, bool optimize)
{
    for (const SpecConstant& constant : constants)
        if (!patch(constant)) return false;
    if (optimize) {
        for (const u32 index : source.order)
            if (!isRemoved(index) && !evaluate(index)) return false;
        for (const u32 index : source.decorations)
            if (!isRemoved(index) && isRemoved(source.resultIndices[wordsOf(index)[1]])) remove(index);
    }
    for (const u32 index : source.phis)
        if (!isRemoved(index) && !resolvePhi(index)) return false;
    compact(optimize);
    return true;
}

bool Specialization::patch(const SpecConstant& constant)
{
    if (constant.specId >= source.specConstants.size()) return true;
    const auto [index, decoration] = source.specConstants[constant.specId];
    if (index == source.none) return true;

    const std::span<u32> words = wordsOf(index);
    if (opcodeOf(words[0]) != spv::OpSpecConstant) {
        base::log("Optimization error. Can't patch opCode %u.", opcodeOf(words[0]));
        return false;
    }
    if (words.size() <= firstOperand) {
        base::log("Optimization error. Specialization constant has less words than expected.");
        return false;
    }
    if (constant.values.size() != words.size() - firstOperand) {
        base::log("Optimization error. Value count for specialization constant %u differs from the expected size.",
                  constant.specId);
        return false;
    }
    words[0] = firstWord(spv::OpConstant, u32(words.size()));
    std::ranges::copy(constant.values, &words[firstOperand]);
    remove(decoration);
    return true;
}

// An instruction whose value is known stays as long as it has users: the driver folds it easily.
bool Specialization::evaluate(u32 index)
{
    const std::span<const u32> words = wordsOf(index);
    const spv::Op opcode = opcodeOf(words[0]);
    if (opcode == spv::OpPhi) return evaluatePhi(index);
    if (opcode == spv::OpBranchConditional || opcode == spv::OpSwitch) {
        // A loop must keep its way back to its header, so it stays whole or goes whole.
        const Value value = scratch.values[words[1]];
        if (value.state != Value::Known || source.blocks[source.instructions[index].block].loopHeader != source.none)
            return true;
        scratch.releasedValues.push_back(words[1]);
        if (opcode == spv::OpSwitch) foldSwitch(index, value.number);
        else foldBranch(index, value.number);
        releaseBlockEdges();
        releaseValues();
        return true;
    }
    const u32 result = resultWord(opcode);
    if (!result) return true;

    std::array<u32, 3> operands{};
    std::size_t count = 0;
    Value::State state = Value::Known;
    forEachOperand(words, [&](u32 id) {
        if (state != Value::Known) return;
        state = scratch.values[id].state;
        if (state == Value::Unsolved) base::log("Error in resolution of the operations. Operand %u was not solved.", id);
        if (count < operands.size()) operands[count++] = scratch.values[id].number;
    });
    std::optional<u32> number;
    if (state == Value::Known) number = opcode == spv::OpConstant ? readInteger(words) : fold(opcode, operands);
    scratch.values[words[result]] = {number ? Value::Known : Value::Varying, number.value_or(0)};
    return state != Value::Unsolved;
}

bool Specialization::evaluatePhi(u32 index)
{
    if (!resolvePhi(index)) return false;
    const std::span<const u32> words = wordsOf(index);
    const bool hasOneParent = words.size() == firstOperand + 2;
    scratch.values[words[2]] = hasOneParent ? scratch.values[words[firstOperand]] : Value{Value::Varying};
    return true;
}

// Nothing unless the constant is an integer of 32 bits.
std::optional<u32> Specialization::readInteger(std::span<const u32> constant) const
{
    const std::span<const u32> type = source.wordsOf(source.resultIndices[constant[1]]);
    if (opcodeOf(type[0]) != spv::OpTypeInt || type[2] != 32) return {};
    return constant[firstOperand];
}

void Specialization::foldBranch(u32 index, bool condition)
{
    const std::span<const u32> words = wordsOf(index);
    scratch.releasedEdges.push_back({words[condition ? 3 : 2], true});
    rewrite(index, spv::OpBranch, {words[condition ? 2 : 3]});
    if (source.opcodeAt(index - 1) == spv::OpSelectionMerge) {
        scratch.releasedEdges.push_back({wordsOf(index - 1)[1], false});
        remove(index - 1);
    }
}

// It stays a switch, since its cases may break out of it from deep inside.
void Specialization::foldSwitch(u32 index, u32 selector)
{
    const std::span<const u32> words = wordsOf(index);
    u32 chosen = words[2];
    for (std::size_t word = firstCase; word + 1 < words.size(); word += 2) {
        const u32 label = words[word + 1];
        scratch.releasedEdges.push_back({words[word] == selector ? std::exchange(chosen, label) : label, true});
    }
    rewrite(index, spv::OpSwitch, {source.switchConstantId, chosen});
    ++scratch.useCounts[source.resultIndices[source.switchConstantId]];
}

// Drops the values of the blocks that no longer lead to the phi.
bool Specialization::resolvePhi(u32 index)
{
    const u32 block = source.instructions[index].block;
    if (block == source.none) {
        base::log("Unable to find a label before OpPhi.");
        return false;
    }
    const u32 label = source.wordsOf(source.blocks[block].label)[1];
    const std::span<u32> words = wordsOf(index);
    u32 kept = firstOperand;
    for (std::size_t word = firstOperand; word + 1 < words.size(); word += 2) {
        const u32 value = words[word], parent = words[word + 1];
        if (leadsTo(parent, label)) {
            words[kept++] = value;
            words[kept++] = parent;
        } else scratch.releasedValues.push_back(value);
    }
    words[0] = firstWord(spv::OpPhi, kept);
    releaseValues();
    return true;
}

bool Specialization::leadsTo(u32 parent, u32 label) const
{
    const u32 terminator = blockOf(parent).terminator;
    bool leads = false;
    if (!isRemoved(terminator)) forEachLabel(wordsOf(terminator), [&](u32 id) { leads |= id == label; });
    return leads;
}

// A block to which no branch leads can't run. Its label stays as long as a merge instruction names it.
void Specialization::releaseBlockEdges()
{
    while (!scratch.releasedEdges.empty()) {
        const BlockEdge edge = scratch.releasedEdges.back();
        scratch.releasedEdges.pop_back();
        const SpirvOptimizer::Block& block = blockOf(edge.label);
        const bool wasLastBranch = edge.isBranch && --scratch.branchCounts[source.instructions[block.label].block] == 0;
        const bool isNamed = --scratch.predecessorCounts[block.label] > 0;
        if (isNamed && !wasLastBranch) continue;
        emptyBlock(block);
        if (isNamed) rewrite(block.terminator, spv::OpUnreachable, {});
        else remove(block.label);
    }
}

void Specialization::emptyBlock(const SpirvOptimizer::Block& block)
{
    for (u32 index = block.label + 1; index <= block.terminator; ++index) {
        if (isRemoved(index)) continue;
        forEachLabel(wordsOf(index), [&](u32 label) {
            if (!source.leadsBack(index, source.resultIndices[label]))
                scratch.releasedEdges.push_back({label, index == block.terminator});
        });
        removeWithOperands(index);
    }
}

// Removes what has lost its last user. A function is more than its instruction, and a call does more than give a result.
void Specialization::releaseValues()
{
    while (!scratch.releasedValues.empty()) {
        const u32 index = source.resultIndices[scratch.releasedValues.back()];
        scratch.releasedValues.pop_back();
        if (isRemoved(index) || --scratch.useCounts[index] > 0) continue;
        const spv::Op opcode = source.opcodeAt(index);
        if (opcode != spv::OpFunction && opcode != spv::OpFunctionParameter && opcode != spv::OpFunctionCall)
            removeWithOperands(index);
    }
}

void Specialization::compact(bool stripsNames)
{
    std::size_t end = spirvHeaderWords;
    for (u32 index = 0; index < source.instructions.size(); ++index) {
        if (isRemoved(index)) continue;
        const spv::Op opcode = source.opcodeAt(index);
        if (stripsNames && (opcode == spv::OpSource || opcode == spv::OpName || opcode == spv::OpMemberName)) continue;
        for (const u32 word : wordsOf(index)) out[end++] = word;
    }
    out.resize(end);
}

const SpirvOptimizer::Block& Specialization::blockOf(u32 label) const
{
    return source.blocks[source.instructions[source.resultIndices[label]].block];
}

std::span<u32> Specialization::wordsOf(u32 index) const
{
    u32& first = out[source.instructions[index].wordIndex];
    return {&first, wordCountOf(first)};
}

bool Specialization::isRemoved(u32 index) const { return out[source.instructions[index].wordIndex] == removed; }

void Specialization::remove(u32 index) { out[source.instructions[index].wordIndex] = removed; }

void Specialization::removeWithOperands(u32 index)
{
    forEachOperand(wordsOf(index), [&](u32 id) { scratch.releasedValues.push_back(id); });
    remove(index);
}

void Specialization::rewrite(u32 index, spv::Op opcode, std::initializer_list<u32> operands)
{
    u32* const words = &out[source.instructions[index].wordIndex];
    words[0] = firstWord(opcode, u32(1 + operands.size()));
    std::ranges::copy(operands, words + 1);
}

}
