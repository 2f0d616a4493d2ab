#include "game/core/data/heap.h"
#include "tests/game/game.h"

#include <random>
#include <vector>

using namespace game;

namespace {

// What the game keeps of a block, and what it has written there.
struct Block {
    u32 size;
    Ptr<void> data;
    Handle handle;
    u32 mark;
    bool referenced;

    Ptr<void> place() const { return handle ? *handle : data; }
    Ptr<void> name() const { return handle ? Ptr<void>(handle) : data; }
    Ptr<u32> last_word() const { return place().as<u32>() + (size - 1) / 4; }
    bool is_whole() const { return heap_block_size(name()) >= size && *place().as<u32>() == mark && *last_word() == mark; }
};

}

// Blocks cover the heap without gaps, and no two neighbours are free. Returns how many are in use.
static u32 check_blocks(const Heap& heap)
{
    u32 used = 0;
    Ptr<HeapBlock> last;
    for (auto block = heap.first; block; last = block, block = block->next) {
        EXPECT_TRUE(block->previous == last && block->size >= 32);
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
    Global<u32>(0x80000318) = 0x800000;
    init_heap_mutex(50, 10);
    Heap& heap = *Ptr<Heap>(heap_list);
    EXPECT_TRUE(heap.first.address == 0x8017A680 && heap.end.address == 0x80800000 && check_blocks(heap) == 1);

    std::minstd_rand random_number;
    const auto below = [&](u32 limit) { return u32(random_number() % limit); };
    const auto mark = [](Block& block, u32 value) { *block.place().as<u32>() = *block.last_word() = block.mark = value; };
    std::vector<Block> blocks;
    for (u32 step = 0; step < 100000; ++step) {
        if (blocks.empty() || (below(2) && blocks.size() < 200)) {
            const u32 size = 1 + below(8) * below(600);
            Block block{size, nullptr, nullptr, 0, false};
            if (below(2)) block.handle = heap_alloc_tracked(nullptr, size);
            else block.data = below(2) ? heap_alloc(nullptr, size) : heap_alloc_top(nullptr, size);
            if (!block.handle && below(4)) heap_block_ref(block.data, false), block.referenced = true;
            mark(block, step);
            blocks.push_back(block);
            continue;
        }
        Block& block = blocks[below(u32(blocks.size()))];
        ASSERT_TRUE(block.is_whole()) << step;
        const u32 choice = below(8);
        if (choice == 0) {
            heap_block_move_down(block.name());
        } else if (choice == 1) {
            block.size = std::max(block.size / 2, 1u);
            heap_block_resize(block.name(), block.size);
            mark(block, step);
        } else if (choice == 2 && below(100) == 0) {
            compact_heap(nullptr);
            std::erase_if(blocks, [](const Block& each) { return !each.handle && !each.referenced; });
            check_blocks(heap);
        } else {
            heap_free(block.name());
            EXPECT_TRUE(!block.handle || !*block.handle);
            block = blocks.back();
            blocks.pop_back();
        }
    }
    for (const Block& block : blocks) EXPECT_TRUE(block.is_whole());
    const u32 tables = check_blocks(heap) - u32(blocks.size());
    for (const Block& block : blocks) heap_free(block.name());
    EXPECT_EQ(check_blocks(heap), tables);
}

class HeapInside : public Game {
protected:
    Ptr<Heap> heap;

    void SetUp() override
    {
        Game::SetUp();
        Global<u32>(0x80000318) = 0x800000;
        init_heap_mutex(0, 10);
        heap = game_heap_create(nullptr, 1000, 0, 3);
    }
};

TEST_F(HeapInside, IsAHeapOfItsOwn)
{
    EXPECT_TRUE(heap->end.address == heap.address + 1088 && heap->first.address == heap.address + 64);
    const auto data = heap_alloc(heap, 100);
    EXPECT_TRUE(heap_find_owner(data) == heap);
    for (int i = 0; i < 300; ++i) heap_block_ref(data, false);
    EXPECT_EQ(heap->first->references, 255);
    EXPECT_TRUE(!game_heap_create(heap, 1000, 0, 3));
    EXPECT_EXIT(heap_alloc(heap, 1000), testing::ExitedWithCode(1), "No room for 1024 bytes");

    Heap& outer = *Ptr<Heap>(heap_list);
    game_heap_destroy(heap);
    EXPECT_TRUE(!outer.next && check_blocks(outer) == 0);
}

TEST_F(HeapInside, GivesOverlaysTheirPlace)
{
    const u32 first = heap->first.address, size = 256;
    for (const u32 gap : {0u, 32u, 64u, 96u}) {
        const auto before = heap_alloc(heap, 64);
        const Ptr<void> start{first + 32 + 64 + gap + 32};
        EXPECT_TRUE(overlay_reserve_region(start, size - 5) == start);
        EXPECT_EQ(heap_block_size(start), size);
        EXPECT_EQ(heap_block_size(before), gap == 32 ? 96u : 64u);
        EXPECT_EQ(check_blocks(*heap), 2u);
        EXPECT_EXIT(overlay_reserve_region(start, size), testing::ExitedWithCode(1), "in use");
        heap_free(start);
        EXPECT_EQ(*start.as<u32>(), 0x7FFF0BADu);
        heap_free(before);
        EXPECT_EQ(check_blocks(*heap), 0u);
    }
}
