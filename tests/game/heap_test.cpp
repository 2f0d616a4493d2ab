/*
 * Checks the heap by sending it random requests and comparing the outcome with a map of the blocks
 * in use, then creates and destroys a smaller heap inside it. After each stage check_blocks walks
 * the chain and counts what is still taken.
 */
#include "game/core/heap.h"
#include "tests/game/game.h"

#include <map>
#include <random>

using namespace game;

namespace {

struct Block {
    // The size as requested, which the heap may exceed. The handle is null for a block that was
    // allocated without one.
    u32 size;
    Handle handle;
};

}

// Blocks cover the heap without gaps, and no two neighbours are free. Returns how many are in use.
static u32 check_blocks(const Heap& heap)
{
    u32 used = 0;
    Ptr<HeapBlock> last;
    for (auto block = heap.first; block; last = block, block = block->next) {
        EXPECT_TRUE(block->previous == last && block->size >= 32);
        // Data starts right after the block's header and must end where the next header, or the
        // end of the heap, begins.
        EXPECT_TRUE((block + 1).address + block->size == (block->next ? block->next.address : heap.end.address));
        EXPECT_TRUE(block->in_use || !block->next || block->next->in_use);
        used += block->in_use;
    }
    EXPECT_TRUE(heap.last == last);
    return used;
}

// Against a model of what is in use.
TEST_F(Game, HeapServesRandomRequests)
{
    // The size of the console's memory, 8 MB, which puts the heap's end at 0x80800000.
    Global<u32>(0x80000318) = 0x800000;
    init_heap_mutex(50, 10);
    const Heap& heap = *Ptr<Heap>(heap_list);
    EXPECT_TRUE(heap.first.address == 0x8017A680 && heap.end.address == 0x80800000 && check_blocks(heap) == 1);

    // The default seed repeats the same requests in every run.
    std::minstd_rand random_number;
    std::map<u32, Block> blocks;  // by the address of their data
    for (int step = 0; step < 20000; ++step) {
        // Picks the first block at or above a random address; past the last one there is nothing
        // to free.
        const auto above = blocks.lower_bound(0x8017A680 + u32(random_number()) % 0x100000);
        if (random_number() % 2 && blocks.size() < 300) {
            // Zero is among the sizes, and the largest is 7 * 599 = 4193 bytes.
            const u32 size = u32(random_number() % 8 * (random_number() % 600));
            const Handle handle = random_number() % 4 ? Handle() : heap_alloc_tracked(nullptr, size);
            const Ptr<void> data = handle ? *handle : heap_alloc(nullptr, size);
            EXPECT_TRUE(heap_block_size(data) >= size && !blocks.contains(data.address));
            blocks[data.address] = {size, handle};
        } else if (above != blocks.end()) {
            const auto [address, block] = *above;
            // An address in the middle of a block must also lead to that block.
            EXPECT_TRUE(heap_block_size(Ptr<void>(address + block.size / 2)) >= block.size);
            heap_free(block.handle ? Ptr<void>(block.handle) : Ptr<void>(address));
            EXPECT_TRUE(!block.handle || !*block.handle);
            blocks.erase(above);
        }
    }
    // Blocks beyond the map's own belong to the heap's tables. Their number is the level to return
    // to.
    const u32 tables = check_blocks(heap) - u32(blocks.size());
    for (const auto& [address, block] : blocks) heap_free(Ptr<void>(address));
    EXPECT_TRUE(check_blocks(heap) == tables);

    const auto inner = game_heap_create(nullptr, 1000, 0, 3);
    EXPECT_TRUE(inner->end.address == inner.address + 1088 && inner->first.address == inner.address + 64);
    const auto data = heap_alloc(inner, 100);
    EXPECT_TRUE(heap_find_owner(data) == inner && *data.as<u32>() == 0x7FFF0BAD);
    // The count must stop at 255 instead of wrapping to a small number.
    for (int i = 0; i < 300; ++i) heap_block_ref(data, false);
    EXPECT_TRUE(inner->first->references == 255);
    // Of the inner heap's 1024 bytes, 100 are taken, so another 1000 can't fit.
    EXPECT_TRUE(!game_heap_create(inner, 1000, 0, 3));
    game_heap_destroy(inner);
    EXPECT_TRUE(!heap.next && check_blocks(heap) == tables);
}
