/*
 * Runs the heap that mods allocate from and checks it through both its returned addresses and the
 * bookkeeping words at its start. Each test calls init_heap first, which lays out a fresh heap, so
 * no blocks carry over from the test before. Word 34 holds the capacity, word 35 the bytes in use,
 * and the first block begins at word 40. The tests go from exact sizes through a damaged block
 * header to a long random run compared with a separate map.
 */
#include "runtime/mod_heap.h"

#include "tests/console.h"

#include <map>
#include <random>

using ModHeap = Console;

TEST_F(ModHeap, ServesPowersOfTwoFromItsStart)
{
    zarn::init_heap(0x80FFFFF1);  // begins at the next multiple of 16
    const Ptr<u32> heap{0x81000000};
    // The first block starts 160 bytes in, and 0x810000A0 + 0x1EFFFF60 = 0xA0000000 is where the
    // heap ends.
    EXPECT_EQ(heap[34], 0x1EFFFF60u);  // its capacity
    const auto allocated = [&] { return u32(heap[35]); };

    // A 16-byte header is added before rounding up to a power of two: 16 + 16 gives 32, while 17 +
    // 16 = 33 takes 64, which brings the count to 96.
    EXPECT_EQ(zarn::alloc(16).address, 0x810000B0);
    EXPECT_EQ(allocated(), 32);
    EXPECT_EQ(zarn::alloc(17).address, 0x810000D0);
    EXPECT_EQ(allocated(), 96);
    EXPECT_FALSE(zarn::alloc(0));
    // With its header this needs 0x10000001 bytes, one more than the largest block. In 32 bits the
    // next request would wrap to 15 when the header is added, so it must not pass as a small one.
    EXPECT_FALSE(zarn::alloc(0x0FFFFFF1));
    EXPECT_FALSE(zarn::alloc(0xFFFFFFFF));
    EXPECT_EQ(Ptr<u64>(heap.address + 152)[0], 2);
    EXPECT_TRUE(zarn::alloc(0x0FFFFFF0));
    zarn::free(nullptr);
}

// It costs the mod its blocks, but never touches the PC's own memory.
TEST_F(ModHeap, StaysInsideWhenAModWritesPastItsBlocks)
{
    for (const u32 garbage : {0u, 1u, 0xFFFFFFFFu}) {
        zarn::init_heap(0x81000000);
        const Ptr<u32> first = zarn::alloc(16).as<u32>();
        const Ptr<void> second = zarn::alloc(16);
        zarn::alloc(16);
        // The first block's payload is four words long, so index 4 is where the second block's
        // header begins and word 2 of that header is its size.
        first[4 + 2] = garbage;  // the size of the second block
        zarn::free(second);
    }
}

// Blocks never overlap, and all that was freed becomes one block again.
TEST_F(ModHeap, SurvivesRandomRequests)
{
    zarn::init_heap(0x81000000);
    const Ptr<u32> heap{0x81000000};
    std::minstd_rand random(1);
    std::map<u32, u32> blocks;  // sizes by address
    for (int step = 0; step < 20000; ++step) {
        if (random() % 2) {
            // The shift is drawn first, from 0 to 15, so sizes run from 1 to 32768 and small ones
            // are as well covered as large ones.
            const u32 size = 1 + u32(random() % (1u << random() % 16));
            const u32 address = zarn::alloc(size).address;
            // The neighbours in the map are enough to find an overlap: the new block must end at
            // or before the next one and start at or after the end of the one below.
            const auto next = blocks.lower_bound(address);
            ASSERT_TRUE(next == blocks.end() || address + size <= next->first);
            ASSERT_TRUE(next == blocks.begin() || std::prev(next)->first + std::prev(next)->second <= address);
            blocks[address] = size;
        } else if (!blocks.empty()) {
            const auto chosen = std::next(blocks.begin(), long(random() % blocks.size()));
            zarn::free(Ptr<void>(chosen->first));
            blocks.erase(chosen);
        }
    }
    for (const auto& [address, size] : blocks) zarn::free(Ptr<void>(address));
    EXPECT_EQ(heap[35], 0);
    EXPECT_EQ(heap[40 + 2], heap[34]) << "the first block has the whole capacity";
}
