#include "translator/flow.h"

#include <algorithm>
#include <bitset>
#include <map>

namespace N64Zarn {

using enum Operation;

const JumpTable* Flow::table_at(u32 jump_address) const
{
    const auto found = std::ranges::find(tables, jump_address, &JumpTable::jump_address);
    return found == tables.end() ? nullptr : &*found;
}

const Instruction* Flow::slot_of(u32 index) const
{
    return instructions[index].has_delay_slot() && index + 1 < instructions.size() ? &instructions[index + 1] : nullptr;
}

// Afterwards no value stands in the PC's registers.
static bool calls_out(const Instruction& in)
{
    return in.is_call() || (in.operation >= ReadStatus && in.operation <= WriteFloatControl);
}

static bool writes_whole(const Instruction& in) { return is_whole(in.type) || in.operation == MoveFloat; }

Places Allocation::reads(const Instruction& in) const
{
    const Places kept = writes_whole(in) ? 0 : bit(in.output) & wide;  // the other half of a floating-point cell
    return bit(in.first) | bit(in.second) | kept;
}

Places Allocation::writes(const Instruction& in) const
{
    const bool has_two = in.operation >= Multiply && in.operation <= DivideUnsigned;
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

class FlowAnalysis {
    Flow& flow;
    const std::vector<Instruction>& instructions;
    const u32 size;
    std::vector<bool> visited, starts;
    std::vector<u32> open;
    std::vector<s32> block_at;
    std::map<std::pair<u32, const RelocationInfo*>, s32> exits;
    std::vector<bool> is_head;
    std::bitset<register_count> used, whole;  // whole: with all 64 bits of a floating-point cell
    std::vector<Effect> effects;

    u32 address_of(u32 index) const { return flow.address + 4 * index; }
    u32 index_of(u32 address) const { return (address - flow.address) / 4; }
    u32 after(u32 index) const { return index + (instructions[index].has_delay_slot() ? 2 : 1); }

    void start_at(u32 address)
    {
        const u32 index = index_of(address);
        if (index >= size || starts[index]) return;
        starts[index] = true;
        open.push_back(index);
    }

    bool ends_block(const Instruction& in) const
    {
        return in.is_branch() || in.operation == Jump || in.operation == JumpRegister || in.operation == SystemCall ||
               in.operation == Break || in.operation == Unknown;
    }

    void follow(u32 index)
    {
        for (; index < size && !visited[index]; index = after(index)) {
            visited[index] = true;
            const Instruction& in = instructions[index];
            if (!ends_block(in)) continue;
            if (in.is_branch() || in.operation == Jump) start_at(in.target(address_of(index)));
            if (in.is_branch() && !in.is_always()) start_at(address_of(index + 2));
            if (const JumpTable* table = flow.table_at(address_of(index)))
                for (const u32 entry : table->entries) start_at(entry);
            return;
        }
    }

    void find_starts()
    {
        start_at(flow.address);
        while (!open.empty()) {
            const u32 index = open.back();
            open.pop_back();
            follow(index);
        }
        // A delay slot that is jumped to is a block of its own, which goes on where its branch ends.
        for (u32 i = 1; i + 1 < size; ++i)
            if (starts[i] && visited[i - 1] && instructions[i - 1].has_delay_slot()) starts[i + 1] = visited[i + 1];
    }

    u32 find_end(u32 index) const
    {
        do {
            if (ends_block(instructions[index])) return index + 1;
            index = after(index);
        } while (index < size && !starts[index]);
        return std::min(index, size);
    }

    s32 block_for(u32 address, const RelocationInfo* relocation = nullptr)
    {
        const u32 index = index_of(address);
        if (index < size && block_at[index] >= 0) return block_at[index];
        const auto [exit, is_new] = exits.try_emplace({address, relocation}, s32(flow.blocks.size()));
        if (is_new) {
            flow.blocks.push_back({size, size});
            flow.blocks.back().exit = address;
            flow.blocks.back().exit_relocation = relocation;
        }
        return exit->second;
    }

    void make_blocks()
    {
        block_at.assign(size, -1);
        if (size == 0) return void(block_for(flow.address));
        for (u32 i = 0; i < size; ++i) {
            if (!starts[i]) continue;
            const u32 end = find_end(i);
            block_at[i] = s32(flow.blocks.size());
            flow.blocks.push_back({i, end});
            const Instruction& last = instructions[end - 1];
            if (!last.is_branch() || !last.likely || end == size) continue;
            flow.blocks.push_back({end, end + 1});
            flow.blocks.back().is_slot = true;
        }
        for (std::size_t b = 0, count = flow.blocks.size(); b < count; ++b) link(b);
    }

    s32 target_of(u32 index)
    {
        return block_for(instructions[index].target(address_of(index)), instructions[index].relocation);
    }

    void link(std::size_t number)
    {
        const u32 end = flow.blocks[number].end;
        const Instruction& last = instructions[end - 1];
        const bool has_slot_block = number + 1 < flow.blocks.size() && flow.blocks[number + 1].is_slot;
        s32 next = -1, taken = -1;
        if (flow.blocks[number].is_slot) next = target_of(end - 2);
        else if (last.is_always()) next = target_of(end - 1);
        else if (last.is_branch()) {
            taken = has_slot_block ? s32(number) + 1 : target_of(end - 1);
            next = block_for(address_of(std::min(end + 1, size)));
        } else if (!ends_block(last)) next = block_for(address_of(end));
        flow.blocks[number].next = next;
        flow.blocks[number].taken = taken;
        if (const JumpTable* table = flow.table_at(address_of(end - 1)))
            for (const u32 entry : table->entries) {
                const s32 block = block_for(entry);
                flow.blocks[number].cases.push_back(block);
            }
    }

    void for_each_successor(const Block& block, const auto& action)
    {
        if (block.next >= 0) action(block.next);
        if (block.taken >= 0) action(block.taken);
        for (const s32 next : block.cases) action(next);
    }

    // A loop that only reads memory and carries nothing from round to round can only be ended by another thread.
    // One with calls may be such a loop, too.
    Block::Wait judge_loop(u32 first, u32 end) const
    {
        std::bitset<register_count> read, written;
        bool loads = false, stores = false, calls = false;
        for (u32 i = first; i < end; ++i) {
            const Instruction& in = instructions[i];
            for (const u8 reg : {in.first, in.second}) read[reg] = read[reg] || !written[reg];
            written[in.output] = in.output != 0;
            loads |= in.operation >= Load && in.operation <= LoadRight;
            stores |= in.operation >= Store && in.operation <= StoreRight;
            calls |= calls_out(in);
        }
        if (calls) return Block::Wait::Perhaps;
        return loads && !stores && (read & written).none() ? Block::Wait::Yes : Block::Wait::No;
    }

    // How deep in loops each instruction stands.
    std::vector<u32> study_loops()
    {
        std::vector<u32> depths(size + 2);
        is_head.assign(flow.blocks.size(), false);
        for (s32 b = 0; b < s32(flow.blocks.size()); ++b) {
            Block& block = flow.blocks[std::size_t(b)];
            for_each_successor(block, [&](s32 next) {
                if (next > b) return;
                is_head[std::size_t(next)] = true;
                const u32 first = flow.blocks[std::size_t(next)].first;
                const u32 end = std::min(block.end + (flow.slot_of(block.end - 1) ? 1 : 0), size);
                ++depths[first];
                --depths[end];
                if (block.cases.empty()) block.wait = judge_loop(first, end);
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
        if (reg < float_cell || reg >= high_product) return flow.works_on_words;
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
            if (in.operation >= Multiply && in.operation <= DivideUnsigned) ++weights[loops[i]][high_product];
        }
        study_registers();
        for (const Weights& loop : weights) flow.allocations.push_back(allocate(loop));
        for (Block& block : flow.blocks) block.loop = loops[block.first];
    }

    Effect effect_of(const Block& block) const
    {
        const Allocation& allocation = flow.allocations[block.loop];
        Effect effect;
        const auto begin = [&](const Instruction& in) {
            if (in.is_hooked) effect.call(allocation.used);
            effect.read(allocation.reads(in));
        };
        const auto finish = [&](const Instruction& in) {
            if (calls_out(in)) effect.call(allocation.used);
            effect.write(allocation.writes(in));
        };
        for (u32 i = block.first; i < block.end; i = after(i)) {
            begin(instructions[i]);
            const Instruction* const slot = flow.slot_of(i);
            if (slot && !instructions[i].likely) {
                begin(*slot);
                finish(*slot);
            }
            finish(instructions[i]);
        }
        return effect;
    }

    // Values that a block needs from those after it, in memory or in the PC's registers.
    void find_live(std::vector<Places>& wanted)
    {
        bool changed = true;
        while (changed) {
            changed = false;
            for (std::size_t b = flow.blocks.size(); b-- > 0;) {
                Block& block = flow.blocks[b];
                const Effect& effect = effects[b];
                const Allocation& allocation = flow.allocations[block.loop];
                const Places dies =
                    allocation.bit(high_product) | allocation.bit(low_product) | allocation.bit(float_condition);
                Places live = block.next < 0 && block.cases.empty() ? allocation.used & ~dies : 0;
                Places wanted_after = 0;
                for_each_successor(block, [&](s32 next) {
                    const bool stays = flow.blocks[std::size_t(next)].loop == block.loop;
                    live |= stays ? flow.blocks[std::size_t(next)].live : allocation.used;
                    wanted_after |= stays ? wanted[std::size_t(next)] : 0;
                });
                live = effect.read_first | (live & ~effect.written);
                const Places wanted_here = effect.wanted | (effect.calls ? 0 : wanted_after & ~effect.written);
                changed |= live != block.live || wanted_here != wanted[b];
                block.live = live;
                wanted[b] = wanted_here;
            }
        }
    }

    // A loop begins with all that it needs in registers; any other block with what all ways to it have there.
    void hold_registers()
    {
        std::vector<Places> wanted(flow.blocks.size());
        find_live(wanted);
        std::vector<Places> written(flow.allocations.size());
        for (std::size_t b = 0; b < flow.blocks.size(); ++b) written[flow.blocks[b].loop] |= effects[b].written;

        std::vector<Places> common(flow.blocks.size(), ~0u), dirty(flow.blocks.size());
        common[0] = 0;
        for (std::size_t b = 0; b < flow.blocks.size(); ++b) {
            Block& block = flow.blocks[b];
            const Effect& effect = effects[b];
            block.held = (is_head[b] ? wanted[b] : common[b]) & block.live;
            block.dirty = (is_head[b] ? written[block.loop] : dirty[b]) & block.held;
            const Places held_after = effect.touched | (effect.calls ? 0 : block.held);
            const Places dirty_after = effect.changed | (effect.calls ? 0 : block.dirty);
            for_each_successor(block, [&](s32 next) {
                const bool stays = flow.blocks[std::size_t(next)].loop == block.loop;
                common[std::size_t(next)] &= stays ? held_after : 0;
                dirty[std::size_t(next)] |= stays ? dirty_after : 0;
            });
        }
    }

public:
    explicit FlowAnalysis(Flow& flow)
        : flow(flow), instructions(flow.instructions), size(u32(instructions.size())), visited(size), starts(size)
    {}

    void run()
    {
        find_starts();
        make_blocks();
        allocate_all();
        for (const Block& block : flow.blocks) effects.push_back(effect_of(block));
        hold_registers();
    }
};

}

static bool needs_words_only(const Instruction& in)
{
    const bool is_float_work = in.operation >= AddFloat && in.operation <= NeverFloat;
    return is_float_work || (in.type != Type::Long && in.type != Type::UnsignedWord);
}

Flow analyze_flow(std::vector<Instruction> instructions, u32 address, std::vector<JumpTable> tables)
{
    Flow flow{std::move(instructions), address, false, std::move(tables), {}, {}};
    flow.works_on_words = std::ranges::all_of(flow.instructions, needs_words_only);
    FlowAnalysis(flow).run();
    return flow;
}

}
