#include "translator/waits.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <cstdlib>
#include <utility>

namespace N64Zarn {

namespace {

using Registers = std::bitset<register_count>;
using Sources = std::array<Registers, register_count>;  // for each register, those whose values at the loop's head went into it
using Predecessors = std::vector<std::vector<s32>>;

// The blocks on the ways from where a jump backwards leads to that jump. None if it closes no loop.
class Loop {
    const Flow& flow;
    const s32 head, tail;
    std::vector<s32> blocks;
    std::array<u32, register_count> writes{};

    Sources sources_after_a_round() const;
    s32 decider() const { return flow.block_at(tail).is_slot ? tail - 1 : tail; }  // has the jump backwards
    const Instruction* find_comparison(const Instruction& branch) const;
    bool runs_every_round(const auto& is_meant) const;
    s32 step_of(u8 reg) const;
    bool counts_to_a_limit() const;
    bool walks_through_memory() const;

public:
    bool loads = false, stores = false, calls = false;

    // Only blocks from the lowest to the highest take part.
    Loop(const Flow& flow, const Predecessors& predecessors, s32 head, s32 tail, s32 lowest, s32 highest);

    bool carries_a_register() const;

    // A thread rests there for ever.
    bool changes_nothing() const { return !blocks.empty() && std::ranges::count(writes, 0u) == register_count; }

    // Most loops are seen to do so, and counting their rounds would slow them down.
    bool ends_by_itself() const { return counts_to_a_limit() || walks_through_memory(); }
};

}

static void for_each_output(const Instruction& in, const auto& action)
{
    if (in.output != 0) action(in.output);
    if (in.kind() == Kind::Product) action(high_product);
}

Loop::Loop(const Flow& flow, const Predecessors& predecessors, s32 head, s32 tail, s32 lowest, s32 highest)
    : flow(flow), head(head), tail(tail)
{
    std::vector<bool> leads_to_tail(flow.blocks.size());
    for (std::vector<s32> open{tail}; !open.empty();) {
        const s32 block = open.back();
        open.pop_back();
        if (block < lowest || block > highest || leads_to_tail[std::size_t(block)]) continue;
        leads_to_tail[std::size_t(block)] = true;
        const std::vector<s32>& before = predecessors[std::size_t(block)];
        if (block != head) open.insert(open.end(), before.begin(), before.end());
    }
    const auto take = [&](s32 block) {
        if (leads_to_tail[std::size_t(block)]) blocks.push_back(block);
        leads_to_tail[std::size_t(block)] = false;
    };
    take(head);
    for (std::size_t i = 0; i < blocks.size(); ++i) flow.block_at(blocks[i]).for_each_successor(take);

    for (const s32 block : blocks)
        for (const Instruction& in : flow.run_by(flow.block_at(block))) {
            loads |= in.is_load();
            stores |= in.is_store();
            calls |= in.calls_out();
            for_each_output(in, [&](u8 reg) { ++writes[reg]; });
        }
}

Sources Loop::sources_after_a_round() const
{
    std::map<s32, Sources> at_start;
    for (const s32 block : blocks) at_start[block] = {};
    for (u8 reg = 0; reg < register_count; ++reg) at_start[head][reg][reg] = writes[reg] > 0;

    Sources at_end;
    for (bool changed = true; std::exchange(changed, false);)
        for (const s32 block : blocks) {
            Sources sources = at_start[block];
            for (const Instruction& in : flow.run_by(flow.block_at(block))) {
                const Registers read = sources[in.first] | sources[in.second];
                for_each_output(in, [&](u8 reg) { sources[reg] = read; });
            }
            if (block == tail) at_end = sources;
            flow.block_at(block).for_each_successor([&](s32 next) {
                if (next == head || !at_start.contains(next)) return;
                for (u8 reg = 0; Registers & known : at_start[next]) {
                    changed |= (sources[reg] & ~known).any();
                    known |= sources[reg++];
                }
            });
        }
    return at_end;
}

// Whether a value depends on its own old one, after one round or several. A constant or a load from a fixed address doesn't.
bool Loop::carries_a_register() const
{
    Sources sources = sources_after_a_round();
    for (u8 between = 0; between < register_count; ++between) {
        if (sources[between][between]) return true;
        for (Registers& of_one : sources)
            if (of_one[between]) of_one |= sources[between];
    }
    return false;
}

bool Loop::runs_every_round(const auto& is_meant) const
{
    const auto has_it = [&](s32 block) { return std::ranges::any_of(flow.run_by(flow.block_at(block)), is_meant); };
    return has_it(head) || has_it(decider()) || has_it(tail);
}

// The constant that every round adds to the register. Zero when it changes in any other way.
s32 Loop::step_of(u8 reg) const
{
    s32 step = 0;
    const auto steps = [&](const Instruction& in) {
        return in.operation == Operation::Add && in.output == reg && in.first == reg && (step = in.immediate) != 0;
    };
    return writes[reg] == 1 && runs_every_round(steps) ? step : 0;
}

bool Loop::walks_through_memory() const
{
    return runs_every_round(
        [this](const Instruction& in) { return (in.is_load() || in.is_store()) && step_of(in.first) != 0; });
}

// What made the value that the branch compares with zero, if that was another comparison.
const Instruction* Loop::find_comparison(const Instruction& branch) const
{
    const Block& block = flow.block_at(decider());
    if (branch.second != 0) return nullptr;
    for (u32 i = block.end - 1; i-- > block.first;) {
        const Instruction& in = flow.instructions[i];
        if (in.output != branch.first) continue;
        return in.operation == Operation::Less || in.operation == Operation::LessUnsigned ? &in : nullptr;
    }
    return nullptr;
}

// A step away from the limit or past it doesn't count: such a loop may well wait for something else.
bool Loop::counts_to_a_limit() const
{
    const auto approach = [this](u8 lower, u8 higher) {
        return (step_of(lower) > 0 && writes[higher] == 0) || (step_of(higher) < 0 && writes[lower] == 0);
    };
    const auto meets = [this](u8 counter, u8 limit) { return std::abs(step_of(counter)) == 1 && writes[limit] == 0; };

    const Instruction& branch = flow.instructions[flow.block_at(decider()).end - 1];
    const Instruction* const comparison = find_comparison(branch);
    switch (branch.operation) {
    case Operation::BranchLess:
    case Operation::BranchLessEqual: return approach(branch.first, 0);
    case Operation::BranchGreater:
    case Operation::BranchGreaterEqual: return approach(0, branch.first);
    case Operation::BranchEqual: return comparison && approach(comparison->second, comparison->first);
    case Operation::BranchNotEqual:
        if (comparison) return approach(comparison->first, comparison->second);
        return meets(branch.first, branch.second) || meets(branch.second, branch.first);
    default: return false;
    }
}

static std::optional<Wait> judge(const Flow& flow, const Predecessors& predecessors, s32 head, s32 tail)
{
    // A loop that is entered in its middle also has ways through the loops around it, which say nothing about it.
    const Loop inner(flow, predecessors, head, tail, head, tail);
    const Loop whole(flow, predecessors, head, tail, 0, s32(flow.blocks.size()));
    for (const Loop* loop : {&inner, &whole}) {
        if (loop->stores || loop->calls) continue;
        if (loop->changes_nothing()) return Wait::Surely;
        if (loop->loads && !loop->ends_by_itself() && !loop->carries_a_register()) return Wait::Surely;
    }
    if (whole.calls) return Wait::PerhapsInCalls;
    if (whole.loads && !whole.ends_by_itself()) return Wait::Perhaps;
    return std::nullopt;
}

Waits find_waits(const Flow& flow)
{
    const s32 count = s32(flow.blocks.size());
    Predecessors predecessors(flow.blocks.size());
    for (s32 block = 0; block < count; ++block)
        flow.block_at(block).for_each_successor([&](s32 next) { predecessors[std::size_t(next)].push_back(block); });

    Waits waits;
    for (s32 tail = 0; tail < count; ++tail)
        flow.block_at(tail).for_each_successor([&](s32 head) {
            if (head > tail) return;
            if (const auto wait = judge(flow, predecessors, head, tail)) waits[{tail, head}] = *wait;
        });
    return waits;
}

}
