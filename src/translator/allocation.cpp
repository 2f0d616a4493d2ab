#include "translator/allocation.h"

#include <algorithm>
#include <bitset>

namespace N64Zarn {

using enum Operation;

static bool writes_whole(const Instruction& in) { return is_whole(in.type) || in.operation == MoveFloat; }

Places Allocation::reads(const Instruction& in) const
{
    const Places kept = writes_whole(in) ? 0 : bit(in.output) & wide;  // the other half of a floating-point cell
    return bit(in.first) | bit(in.second) | kept;
}

Places Allocation::writes(const Instruction& in) const
{
    const bool has_two = in.kind() == Kind::Product;
    return bit(in.output) | (has_two ? bit(high_product) : 0);
}

namespace {

// What happens to the registers in a block, as one step.
struct Effect {
    Places read_first = 0, written = 0;  // in the whole block
    Places wanted = 0;                   // read before any call or write
    Places touched = 0, changed = 0;     // since the last call
    bool calls = false;

    void read(Places places)
    {
        read_first |= places & ~written;
        if (!calls) wanted |= places & ~written;
        touched |= places;
    }
    void write(Places places)
    {
        written |= places;
        touched |= places;
        changed |= places;
    }
    void call(Places all)
    {
        read_first |= all & ~written;
        calls = true;
        touched = changed = 0;
    }
};

class Planner {
    const Flow& flow;
    RegisterPlan& plan;
    const std::vector<Instruction>& instructions;
    const u32 size;
    std::bitset<register_count> used, whole;  // whole: with all 64 bits of a floating-point cell
    std::vector<Effect> effects;

    // How deep in loops each instruction stands. For weighing registers, every jump backwards is taken for a loop.
    std::vector<u32> study_loops()
    {
        std::vector<u32> depths(size + 2);
        for (s32 b = 0; b < s32(flow.blocks.size()); ++b) {
            const Block& block = flow.block_at(b);
            block.for_each_successor([&](s32 next) {
                if (next > b) return;
                plan.starts[std::size_t(next)].begins_round = true;
                ++depths[flow.block_at(next).first];
                --depths[block.end + (flow.slot_of(block.end - 1) ? 1 : 0)];
            });
        }
        for (std::size_t i = 1; i < depths.size(); ++i) depths[i] += depths[i - 1];
        return depths;
    }

    // The number of the outermost loop in which each instruction stands; 0 for those in none.
    static std::vector<u32> number_loops(const std::vector<u32>& depths, u32& count)
    {
        std::vector<u32> numbers(depths.size());
        count = 1;
        for (std::size_t i = 0; i < depths.size(); ++i)
            if (depths[i] > 0) numbers[i] = i > 0 && depths[i - 1] > 0 ? numbers[i - 1] : count++;
        return numbers;
    }

    using Weights = std::array<u64, register_count>;

    // A delay slot may run in a loop that it doesn't stand in, so this counts for all of them.
    void study_registers()
    {
        for (const Instruction& in : instructions) {
            for (const u8 reg : {in.output, in.first, in.second}) used[reg] = true;
            whole[in.output] = whole[in.output] || writes_whole(in);
            whole[in.first] = whole[in.first] || is_whole(in.source) || in.operation == MoveFloat;
            whole[in.second] = whole[in.second] || is_whole(in.source);
        }
    }

    // Memory has to have a whole cell when half of it is also used as an odd register.
    bool can_have_place(u8 reg) const
    {
        if (reg < float_cell || reg >= high_product) return plan.works_on_words;
        return reg % 2 == 0 && !(whole[reg] && used[std::size_t(odd_float + (reg - float_cell) / 2)]);
    }

    Allocation allocate(const Weights& weights) const
    {
        std::vector<u8> general, floats;
        for (u8 reg = 1; reg < odd_float; ++reg) {
            const bool is_float = reg >= float_cell && reg < high_product;
            if (weights[reg] > 0 && can_have_place(reg)) (is_float ? floats : general).push_back(reg);
        }
        Allocation allocation;
        allocation.place_of.fill(-1);
        const auto place = [&](std::vector<u8>& registers, u32 first, u32 count) {
            std::ranges::stable_sort(registers, std::greater(), [&](u8 reg) { return weights[reg]; });
            for (u32 i = 0; i < std::min<std::size_t>(count, registers.size()); ++i) {
                allocation.place_of[registers[i]] = s8(first + i);
                allocation.register_in[first + i] = registers[i];
                allocation.used |= 1u << (first + i);
                if (first > 0 && whole[registers[i]]) allocation.wide |= 1u << (first + i);
            }
        };
        place(general, 0, general_places);
        place(floats, general_places, float_places);
        return allocation;
    }

    void allocate_all()
    {
        const std::vector<u32> depths = study_loops();
        u32 count;
        const std::vector<u32> loops = number_loops(depths, count);
        std::vector<Weights> weights(count);
        for (u32 i = 0; i < size; ++i) {
            const Instruction& in = instructions[i];
            const u64 weight = 1ull << 3 * std::min(depths[i], 6u);
            for (const u8 reg : {in.output, in.first, in.second}) weights[loops[i]][reg] += weight;
            if (in.kind() == Kind::Product) ++weights[loops[i]][high_product];
        }
        study_registers();
        for (const Weights& loop : weights) plan.allocations.push_back(allocate(loop));
        for (std::size_t b = 0; b < flow.blocks.size(); ++b) plan.starts[b].loop = loops[flow.blocks[b].first];
    }

    Effect effect_of(const Block& block, const Allocation& allocation) const
    {
        Effect effect;
        const auto finish = [&](const Instruction& in) {
            if (in.calls_out()) effect.call(allocation.used);
            effect.write(allocation.writes(in));
        };
        for (u32 i = block.first; i < block.end; i += instructions[i].has_delay_slot() ? 2 : 1) {
            effect.read(allocation.reads(instructions[i]));
            const Instruction* const slot = flow.slot_of(i);
            if (slot && !instructions[i].likely) {
                effect.read(allocation.reads(*slot));
                finish(*slot);
            }
            finish(instructions[i]);
        }
        return effect;
    }

    // What the code outside the function may read after a block. No caller expects a product or a condition.
    static Places live_outside(const Block& block, const Allocation& allocation)
    {
        if (block.jumps_away) return allocation.used;
        const Places dies = allocation.bit(high_product) | allocation.bit(low_product) | allocation.bit(float_condition);
        return block.next < 0 ? allocation.used & ~dies : 0;
    }

    // Values that a block needs from those after it, in memory or in the PC's registers.
    void find_live(std::vector<Places>& wanted)
    {
        bool changed = true;
        while (changed) {
            changed = false;
            for (std::size_t b = flow.blocks.size(); b-- > 0;) {
                BlockStart& start = plan.starts[b];
                const Effect& effect = effects[b];
                const Allocation& allocation = plan.allocations[start.loop];
                Places live = live_outside(flow.blocks[b], allocation);
                Places wanted_after = 0;
                flow.blocks[b].for_each_successor([&](s32 next) {
                    const bool stays = plan.starts[std::size_t(next)].loop == start.loop;
                    live |= stays ? plan.starts[std::size_t(next)].live : allocation.used;
                    wanted_after |= stays ? wanted[std::size_t(next)] : 0;
                });
                live = effect.read_first | (live & ~effect.written);
                const Places wanted_here = effect.wanted | (effect.calls ? 0 : wanted_after & ~effect.written);
                changed |= live != start.live || wanted_here != wanted[b];
                start.live = live;
                wanted[b] = wanted_here;
            }
        }
    }

    // A loop begins with all that it needs in registers; any other block with what all ways to it have there.
    void hold_registers()
    {
        std::vector<Places> wanted(flow.blocks.size());
        find_live(wanted);
        std::vector<Places> written(plan.allocations.size());
        for (std::size_t b = 0; b < flow.blocks.size(); ++b) written[plan.starts[b].loop] |= effects[b].written;

        std::vector<Places> common(flow.blocks.size(), ~0u), dirty(flow.blocks.size());
        common[0] = 0;
        for (std::size_t b = 0; b < flow.blocks.size(); ++b) {
            BlockStart& start = plan.starts[b];
            const Effect& effect = effects[b];
            start.held = (start.begins_round ? wanted[b] : common[b]) & start.live;
            start.dirty = (start.begins_round ? written[start.loop] : dirty[b]) & start.held;
            const Places held_after = effect.touched | (effect.calls ? 0 : start.held);
            const Places dirty_after = effect.changed | (effect.calls ? 0 : start.dirty);
            flow.blocks[b].for_each_successor([&](s32 next) {
                const bool stays = plan.starts[std::size_t(next)].loop == start.loop;
                common[std::size_t(next)] &= stays ? held_after : 0;
                dirty[std::size_t(next)] |= stays ? dirty_after : 0;
            });
        }
    }

public:
    Planner(const Flow& flow, RegisterPlan& plan)
        : flow(flow), plan(plan), instructions(flow.instructions), size(u32(instructions.size()))
    {
        plan.starts.resize(flow.blocks.size());
    }

    void run()
    {
        allocate_all();
        for (std::size_t b = 0; b < flow.blocks.size(); ++b)
            effects.push_back(effect_of(flow.blocks[b], plan.allocations[plan.starts[b].loop]));
        hold_registers();
    }
};

}

static bool needs_words_only(const Instruction& in)
{
    const bool is_float_work = in.kind() == Kind::Float || in.kind() == Kind::FloatCompare;
    return is_float_work || (in.type != Type::Long && in.type != Type::UnsignedWord);
}

RegisterPlan plan_registers(const Flow& flow)
{
    RegisterPlan plan{std::ranges::all_of(flow.instructions, needs_words_only), {}, {}};
    Planner(flow, plan).run();
    return plan;
}

}
