/*
 * A worklist walk from the first instruction marks what control can reach and where blocks start;
 * then the unreached is blanked, and blocks are made in address order and joined by their numbers.
 * The steps of BlockFinder run in this order because each builds on the visited, starts and size
 * that the earlier ones left. Targets without a block of their own get empty exit blocks, appended
 * while linking. Flow's lookups then answer which jump table or delay slot belongs to an
 * instruction.
 */
#include "translator/blocks.h"

#include <algorithm>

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

std::span<const Instruction> Flow::run_by(const Block& block) const
{
    // An exit block is empty, so its end is compared before end - 1 is used. A likely branch's
    // slot is left out because it has its own block. With an ordinary branch at 5, block {3, 6}
    // gives instructions 3 to 6.
    const bool has_slot = block.end > block.first && slot_of(block.end - 1) && !instructions[block.end - 1].likely;
    return std::span(instructions).subspan(block.first, block.end - block.first + has_slot);
}

static bool ends_block(const Instruction& in)
{
    return in.is_branch() || in.kind() == Kind::Jump || in.kind() == Kind::Trap || in.kind() == Kind::Unknown;
}

namespace {

class BlockFinder {
    Flow& flow;
    std::vector<Instruction>& instructions;
    u32 size;
    std::vector<bool> visited, starts;
    std::vector<u32> open;
    std::vector<s32> block_at;

    u32 address_of(u32 index) const { return flow.address + 4 * index; }
    // An address below the function wraps around and becomes a huge index, so one comparison with
    // size catches both sides.
    u32 index_of(u32 address) const { return (address - flow.address) / 4; }
    u32 after(u32 index) const { return index + (instructions[index].has_delay_slot() ? 2 : 1); }

    void start_at(u32 address)
    {
        const u32 index = index_of(address);
        // An index is queued once at most, which lets the walk end even when the function loops.
        if (index >= size || starts[index]) return;
        starts[index] = true;
        open.push_back(index);
    }

    void follow(u32 index)
    {
        // after() steps over delay slots, so they stay unvisited unless control comes to them by
        // another way.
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

    // The cartridge's words go on to the next known start, so other functions may be among them.
    void drop_unreached()
    {
        // A slot that was stepped over counts as reached through the instruction before it.
        const auto is_reached = [&](u32 i) {
            return visited[i] || (i > 0 && visited[i - 1] && instructions[i - 1].has_delay_slot());
        };
        while (size > 0 && !is_reached(size - 1)) --size;
        instructions.resize(size);
        // Blanking instead of erasing keeps the indices, and so the addresses, of all that
        // follows.
        for (u32 i = 0; i < size; ++i)
            if (!is_reached(i)) instructions[i] = decode(0);
    }

    u32 find_end(u32 index) const
    {
        // The first instruction is itself a start, so starts is tested only after a step. The end
        // excludes the slot of a closing branch: with a branch at 6 it is 7. A slot passed on the
        // way is included.
        do {
            if (ends_block(instructions[index])) return index + 1;
            index = after(index);
        } while (index < size && !starts[index]);
        // A last instruction whose slot is cut off makes after() step one past size.
        return std::min(index, size);
    }

    s32 block_for(u32 address, const Instruction* jump = nullptr)
    {
        const u32 index = index_of(address);
        if (index < size && block_at[index] >= 0) return block_at[index];
        // Each call makes a new exit, even for the same address, since each keeps its own jump.
        // That pointer leads into flow.instructions, which must not be resized from here on.
        flow.blocks.push_back({.first = size, .end = size, .jumps_away = true, .exit = address, .exit_jump = jump});
        return s32(flow.blocks.size()) - 1;
    }

    void make_blocks()
    {
        block_at.assign(size, -1);
        // Even an empty function gets a block 0, an exit to its own address.
        if (size == 0) return void(block_for(flow.address));
        for (u32 i = 0; i < size; ++i) {
            if (!starts[i]) continue;
            const u32 end = find_end(i);
            block_at[i] = s32(flow.blocks.size());
            flow.blocks.push_back({i, end});
            const Instruction& last = instructions[end - 1];
            if (!last.is_branch() || !last.likely || end == size) continue;
            // The slot's block stands directly behind its branch, where link looks for it. It
            // isn't entered in block_at, so a jump to the same address doesn't land in it.
            flow.blocks.push_back({end, end + 1});
            flow.blocks.back().is_slot = true;
        }
        // The count is taken first because link appends exits, which have no last instruction to
        // look at.
        for (std::size_t b = 0, count = flow.blocks.size(); b < count; ++b) link(b);
    }

    s32 target_of(u32 index) { return block_for(instructions[index].target(address_of(index)), &instructions[index]); }

    void link(std::size_t number)
    {
        const u32 end = flow.blocks[number].end;
        const Instruction& last = instructions[end - 1];
        const bool has_slot_block = number + 1 < flow.blocks.size() && flow.blocks[number + 1].is_slot;
        s32 next = -1, taken = -1;
        // A slot's block {11, 12} belongs to the branch at 10, which is end - 2.
        if (flow.blocks[number].is_slot) next = target_of(end - 2);
        else if (last.is_always()) next = target_of(end - 1);
        else if (last.is_branch()) {
            taken = has_slot_block ? s32(number) + 1 : target_of(end - 1);
            // Not taken, control goes on behind the slot. Where the slot is missing, the minimum
            // keeps this at the function's end, which becomes an exit.
            next = block_for(address_of(std::min(end + 1, size)));
        } else if (!ends_block(last)) next = block_for(address_of(end));
        flow.blocks[number].next = next;
        flow.blocks[number].taken = taken;
        flow.blocks[number].jumps_away = last.operation == JumpRegister && !last.is_return();
        if (const JumpTable* table = flow.table_at(address_of(end - 1)))
            for (const u32 entry : table->entries) {
                // Found before the block is indexed, since block_for may grow flow.blocks and move
                // all its elements.
                const s32 block = block_for(entry);
                flow.blocks[number].cases.push_back(block);
            }
    }

public:
    explicit BlockFinder(Flow& flow)
        : flow(flow), instructions(flow.instructions), size(u32(instructions.size())), visited(size), starts(size)
    {}

    void run()
    {
        find_starts();
        drop_unreached();
        make_blocks();
    }
};

}

Flow find_blocks(std::vector<Instruction> instructions, u32 address, std::vector<JumpTable> tables)
{
    Flow flow{std::move(instructions), address, std::move(tables), {}};
    BlockFinder(flow).run();
    return flow;
}

}
