/*
 * Hands out blocks of game memory and takes them back. Every block stands in a list by address,
 * and a free one also in the bin for its size. alloc takes a block from the lowest bin that is
 * sure to fit and splits off what is left; free joins a block with its free neighbours before it
 * enters a bin. init_heap has to run before either.
 */
#include "runtime/mod_heap.h"

#include "base/log.h"
#include "guest/exports.h"

#include <algorithm>
#include <bit>

namespace zarn {

namespace {

// Native mods may read these records. Blocks are named by their distance from the heap's start; 0 is none.
struct ModHeap {
    // Bin n starts the list of free blocks from 32 << n bytes to just under twice that: 32 in bin
    // 0, 64 and 96 in bin 1.
    u32 bins[32];
    u32 filled_bins;  // a bit for each
    GAP(0x84, 0x88)
    u32 capacity;
    u32 allocated;
    u32 peak_allocated;
    u32 peak_request;
    Wide<u64> failed_requests;
};
static_assert(sizeof(ModHeap) == 160);

struct ModHeapBlock {
    u32 next;  // by address
    u32 previous;
    u32 size;  // with this head
    Small<u8> used;
    GAP(0x0D, 0x10)
    u32 next_free;  // from here on lies the data of a block in use
    u32 previous_free;
};

}

constexpr u32 first_block = sizeof(ModHeap);
constexpr u32 head_size = 16;
// Must hold the 24 bytes of a free block's record, whose last two links lie where the data would
// be.
constexpr u32 smallest_block = 32;

static Ptr<ModHeap> heap;  // moves only when a game starts

static ModHeapBlock& block_at(u32 offset) { return *(heap.as<u8>() + offset).as<ModHeapBlock>(); }

// A mod may have written over the size.
static u32 bin_of(u32 size) { return u32(std::bit_width(size / smallest_block | 1)) - 1; }

static void enter_bin(u32 offset)
{
    ModHeapBlock& block = block_at(offset);
    const u32 bin = bin_of(block.size);
    block.next_free = heap->bins[bin];
    block.previous_free = 0;
    if (block.next_free) block_at(block.next_free).previous_free = offset;
    heap->bins[bin] = offset;
    heap->filled_bins |= 1u << bin;
}

// The size must still be the one the block entered with, or another bin's list is changed. So
// blocks leave before they are split or joined.
static void leave_bin(u32 offset)
{
    const ModHeapBlock& block = block_at(offset);
    const u32 bin = bin_of(block.size);
    if (block.next_free) block_at(block.next_free).previous_free = block.previous_free;
    if (block.previous_free) block_at(block.previous_free).next_free = block.next_free;
    else heap->bins[bin] = block.next_free;
    if (!heap->bins[bin]) heap->filled_bins &= ~(1u << bin);
}

static void link(u32 offset, u32 next)
{
    block_at(offset).next = next;
    if (next) block_at(next).previous = offset;
}

static void absorb_next(u32 offset)
{
    ModHeapBlock& block = block_at(offset);
    ModHeapBlock& next = block_at(block.next);
    block.size += next.size;
    next.size = 0;
    link(offset, next.next);
}

static bool is_free(u32 offset) { return offset && !block_at(offset).used; }

void init_heap(u32 address)
{
    // With the start on 16 bytes, a record of 160, heads of 16 and block sizes in multiples of 32,
    // all data lies on 16 bytes too.
    heap = Ptr<ModHeap>((address + 15) & ~15u);
    const u32 size = memory_start + memory_size - heap.address;
    base::log("Initializing zarn heap at offset 0x%08X with size 0x%08X", heap.address - memory_start, size);

    *heap = {};
    heap->capacity = (size - first_block) / smallest_block * smallest_block;
    ModHeapBlock& block = block_at(first_block);
    block.next = block.previous = 0;
    block.size = heap->capacity;
    block.used = 0;
    enter_bin(first_block);
}

static u32 find_free(u32 size)
{
    // The size is a power of two and so the least that its bin can hold. Any block there or in a
    // higher bin fits, and the first will do.
    const u32 large_enough = heap->filled_bins & ~0u << bin_of(size);
    return large_enough ? heap->bins[std::countr_zero(large_enough)] : 0;
}

static void split(u32 offset, u32 size)
{
    ModHeapBlock& block = block_at(offset);
    const u32 rest = offset + size;
    if (block.size == size) return;
    block_at(rest).size = block.size - size;
    block_at(rest).used = 0;
    // The rest takes over the old successor before the next line overwrites it.
    link(rest, block.next);
    link(offset, rest);
    block.size = size;
    enter_bin(rest);
}

Ptr<void> alloc(u32 request)
{
    if (request == 0) return nullptr;
    heap->peak_request = std::max(heap->peak_request, request);
    // Compared before the head is added, so a huge request can't wrap round. A request of 50 needs
    // 66 and gets 128; one of 1 gets 32.
    const u32 size = request > heap->capacity - head_size ? 0 : std::max(std::bit_ceil(request + head_size), smallest_block);
    const u32 offset = size ? find_free(size) : 0;
    if (!offset) {
        heap->failed_requests = heap->failed_requests + 1;
        return nullptr;
    }
    leave_bin(offset);
    split(offset, size);
    block_at(offset).used = 1;
    heap->allocated += size;
    heap->peak_allocated = std::max(heap->peak_allocated, heap->allocated);
    return heap.as<u8>() + (offset + head_size);
}

void free(Ptr<void> data)
{
    if (!data) return;
    u32 offset = data.address - heap.address - head_size;
    ModHeapBlock& block = block_at(offset);
    block.used = 0;
    heap->allocated -= block.size;
    // The next block is joined first, so the previous one can then take in both at once. No two
    // free blocks are left side by side.
    if (is_free(block.next)) {
        leave_bin(block.next);
        absorb_next(offset);
    }
    if (is_free(block.previous)) {
        offset = block.previous;
        leave_bin(offset);
        absorb_next(offset);
    }
    enter_bin(offset);
}

MOD_EXPORT(Ptr<void>, zarn_alloc, u32 size) { return alloc(size); }
MOD_EXPORT(void, zarn_free, Ptr<void> data) { free(data); }

}
