#include "translator/waits.h"

#include <algorithm>
#include <array>
#include <bitset>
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
    bool loads = false, stores = false, calls = false;

    void for_each_instruction(const auto& action) const
    {
        for (const s32 block : blocks) std::ranges::for_each(flow.run_by(flow.block_at(block)), action);
    }

    Sources sources_after_a_round(Registers& addresses) const;
    Registers find_counters() const;

public:
    // Only blocks from the lowest to the highest take part.
    Loop(const Flow& flow, const Predecessors& predecessors, s32 head, s32 tail, s32 lowest, s32 highest);

    std::optional<Wait> judge() const;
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

    for_each_instruction([this](const Instruction& in) {
        loads |= in.is_load();
        stores |= in.is_store();
        calls |= in.calls_out();
        for_each_output(in, [this](u8 reg) { ++writes[reg]; });
    });
}

// Also tells which of them the loop's loads take their addresses from.
Sources Loop::sources_after_a_round(Registers& addresses) const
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
                if (in.is_load()) addresses |= sources[in.first];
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

// Registers that change by a constant and in no other way.
Registers Loop::find_counters() const
{
    Registers counters;
    for_each_instruction([&](const Instruction& in) {
        if (in.operation == Operation::Add && in.has_immediate && in.output == in.first && writes[in.output] == 1)
            counters[in.output] = true;
    });
    return counters;
}

std::optional<Wait> Loop::judge() const
{
    const bool changes_nothing = !blocks.empty() && std::ranges::count(writes, 0u) == register_count;
    if (stores || calls || !(loads || changes_nothing)) return std::nullopt;

    // A value that depends on its own old one, after one round or several, is carried on. A constant or a load from a fixed
    // address is not.
    Registers addresses, carried;
    Sources sources = sources_after_a_round(addresses);
    for (u8 between = 0; between < register_count; ++between)
        for (Registers& of_one : sources)
            if (of_one[between]) of_one |= sources[between];
    for (u8 reg = 0; reg < register_count; ++reg) {
        carried[reg] = sources[reg][reg];
        if (addresses[reg]) addresses |= sources[reg];
    }

    if (carried.none()) return Wait::ForEver;
    const bool only_counts = (carried & ~find_counters()).none() && (addresses & carried).none();
    return only_counts ? std::optional(Wait::WithATimeLimit) : std::nullopt;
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
            // A loop that is entered in its middle also has ways through the loops around it, which say nothing about it.
            std::optional<Wait> wait = Loop(flow, predecessors, head, tail, head, tail).judge();
            if (!wait) wait = Loop(flow, predecessors, head, tail, 0, count).judge();
            if (wait) waits[{tail, head}] = *wait;
        });
    return waits;
}

}
