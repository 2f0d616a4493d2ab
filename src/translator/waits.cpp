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

    Sources sources_after_a_round() const;
    s32 decider() const { return flow.block_at(tail).is_slot ? tail - 1 : tail; }  // has the jump backwards
    bool runs_every_round(const auto& is_meant) const;
    bool is_stepped(u8 reg) const;
    bool counts_to_a_limit() const;
    bool walks_through_memory() const;

public:
    bool loads = false, stores = false, calls = false;

    // Only blocks from the lowest to the highest take part.
    Loop(const Flow& flow, const Predecessors& predecessors, s32 head, s32 tail, s32 lowest, s32 highest);

    bool carries_a_register() const;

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

// Whether every round adds a constant to the register and nothing else changes it.
bool Loop::is_stepped(u8 reg) const
{
    return writes[reg] == 1 && runs_every_round([reg](const Instruction& in) {
               return in.operation == Operation::Add && in.output == reg && in.first == reg && in.immediate != 0;
           });
}

bool Loop::walks_through_memory() const
{
    return runs_every_round([this](const Instruction& in) { return (in.is_load() || in.is_store()) && is_stepped(in.first); });
}

bool Loop::counts_to_a_limit() const
{
    const Block& block = flow.block_at(decider());
    const Instruction* compare = &flow.instructions[block.end - 1];
    if (!compare->is_branch()) return false;
    for (u32 i = block.end - 1; compare->second == 0 && i-- > block.first;) {
        const Instruction& in = flow.instructions[i];
        if (in.output != compare->first) continue;
        if (in.operation == Operation::Less || in.operation == Operation::LessUnsigned) compare = &in;
        break;
    }
    const auto counts = [&](u8 counter, u8 limit) { return writes[limit] == 0 && is_stepped(counter); };
    return counts(compare->first, compare->second) || counts(compare->second, compare->first);
}

static std::optional<Wait> judge(const Flow& flow, const Predecessors& predecessors, s32 head, s32 tail)
{
    // A loop that is entered in its middle also has ways through the loops around it, which say nothing about it.
    const Loop inner(flow, predecessors, head, tail, head, tail);
    const Loop whole(flow, predecessors, head, tail, 0, s32(flow.blocks.size()));
    for (const Loop* loop : {&inner, &whole}) {
        if (!loop->loads || loop->stores || loop->calls || loop->ends_by_itself()) continue;
        if (!loop->carries_a_register()) return Wait::Surely;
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
