#include "game/core/data/heap.h"

#include "base/errors.h"
#include "game/library/memory.h"

#include <algorithm>

namespace game {

constexpr u32 marker = 0xFEDCBA98;      // shows heaps and blocks in a memory dump
constexpr u32 freed_word = 0x7FFF0BAD;  // shows who still uses what was freed
constexpr u32 header_size = sizeof(HeapBlock);

constexpr Global<Heap> main_heap{0x8017A640};
constexpr Global<Message> heap_mutex_message{0x801527A0};
const Live<u8> heap_mutex_exists{0x80116488};
constexpr Global<u32> memory_size{0x80000318};

extern Routine<void(Heap& heap, u16 more_handles, u16 handles)> game_heap_init;  // its end is already set
extern Routine<void(Ptr<void> start, u32 size)> heap_fill_freed;
extern Routine<void(Ptr<void> address)> heap_block_addref, heap_block_unref;

static u32 rounded(u32 size) { return (size + 31) & ~31u; }

static Ptr<u8> data_of(Ptr<HeapBlock> block) { return (block + 1).as<u8>(); }

static Heap& heap_or_main(Ptr<Heap> heap) { return heap ? *heap : main_heap; }

static Ptr<HeapBlock> find_block(Ptr<void> address)
{
    const auto heap = heap_find_owner(address);
    return heap ? heap_find_block(*heap, address, BlockUse::Data) : nullptr;
}

static void mark_free(HeapBlock& block)
{
    block.handle = nullptr;
    block.in_use = 0;
    block.use = BlockUse::Data;
    block.references = 0;
}

static void link(Heap& heap, Ptr<HeapBlock> block, Ptr<HeapBlock> next)
{
    block->next = next;
    (next ? next->previous : heap.last) = block;
}

static void split(Heap& heap, Ptr<HeapBlock> block, u32 size)
{
    const auto rest = (data_of(block) + size).as<HeapBlock>();
    rest->marker = marker;
    rest->size = block->size - size - header_size;
    mark_free(*rest);
    link(heap, rest, block->next);
    link(heap, block, rest);
    block->size = size;
}

static void take(HeapBlock& block, Handle handle, BlockUse use)
{
    block.in_use = 1;
    block.use = use;
    block.handle = handle;
}

static void absorb_next(Heap& heap, Ptr<HeapBlock> block)
{
    const auto next = block->next;
    block->size += header_size + next->size;
    link(heap, block, next->next);
    heap_fill_freed(next, header_size);
}

static void split_if_larger(Heap& heap, Ptr<HeapBlock> block, u32 size)
{
    if (block->size - size >= 2 * header_size) split(heap, block, size);
}

[[noreturn]] static void fail_to_find(u32 size, const Heap& heap)
{
    base::fail("No room for %u bytes in the heap at %08X", size, address_of(heap).address);
}

static void start_table(Heap& heap, HeapHandleTable& table, u32 count)
{
    const u32 size = count * u32(sizeof(Ptr<void>));
    table = {count, heap_alloc_unlocked(size, heap, nullptr, BlockUse::Heap).as<Ptr<void>>(), nullptr};
    game_memset(table.handles, 0, size);
}

static Handle free_handle(Heap& heap)
{
    const u32 more = std::max<u32>(heap.more_handles, 1);
    if (!heap.table.handles) start_table(heap, heap.table, more);
    for (auto table = address_of(heap.table);; table = table->next) {
        for (u32 i = 0; i < table->count; ++i)
            if (!table->handles[i]) return table->handles + i;
        if (table->next) continue;
        const auto next = heap_alloc_unlocked(sizeof(HeapHandleTable), heap, nullptr, BlockUse::Heap).as<HeapHandleTable>();
        start_table(heap, *next, more);
        table->next = next;
    }
}

static u32 largest_free(const Heap& heap)
{
    u32 largest = 0;
    for (auto block = heap.first; block; block = block->next)
        if (!block->in_use) largest = std::max(largest, block->size);
    return largest;
}

static void count_reference(HeapBlock& block, s32 change) { block.references = std::clamp(block.references + change, 0, 255); }

GAME_ROUTINE(0x800E7D0C, void, init_heap_mutex)(u16 handles, u16 more_handles)
{
    create_lock_once(heap_mutex_exists, heap_mutex, address_of(heap_mutex_message));
    heap_list = address_of(main_heap);
    main_heap->end = Ptr<void>(0x80000000 | memory_size);
    if (main_heap->end > Ptr<void>(0x80400000)) expansion_memory_flag = 1;
    game_heap_init(main_heap, more_handles, handles);
}

GAME_ROUTINE(0x800E7B44, void, game_heap_init, t2, a0, a1)(Heap& heap, u16 more_handles, u16 handles)
{
    const Ptr<HeapBlock> first{rounded(address_of(heap).address + u32(sizeof(Heap)))};
    heap.marker = marker;
    heap.next = nullptr;
    heap.first = first;
    heap.more_handles = more_handles;
    heap.table = {};

    first->marker = marker;
    first->previous = nullptr;
    first->size = heap.end.address - data_of(first).address;
    mark_free(*first);
    link(heap, first, nullptr);
    if (handles) start_table(heap, heap.table, handles);
}

GAME_ROUTINE(0x800E7C2C, Ptr<Heap>, game_heap_create)(Ptr<Heap> parent, u32 size, u16 handles, u16 more_handles)
{
    const Lock lock(heap_mutex);
    Heap& outer = heap_or_main(parent);
    size = rounded(size) + rounded(sizeof(Heap));
    if (largest_free(outer) < size) return nullptr;

    const auto heap = heap_alloc_unlocked(size, outer, nullptr, BlockUse::Heap).as<Heap>();
    heap->end = heap.as<u8>() + size;
    game_heap_init(*heap, more_handles, handles);

    Ptr<Heap> last = heap_list;
    while (last->next) last = last->next;
    last->next = heap;
    return heap;
}

GAME_ROUTINE(0x800E7A98, void, game_heap_destroy)(Ptr<Heap> heap)
{
    const Lock lock(heap_mutex);
    Ptr<Heap> before = heap_list;
    while (before && before->next != heap) before = before->next;
    if (!before || !heap) return;  // the main heap stays

    before->next = heap->next;
    heap_free_unlocked(heap, BlockUse::Heap);
}

GAME_ROUTINE(0x80097384, Ptr<void>, heap_alloc_unlocked, a0, a2, t0, t1)(u32 size, Heap& heap, Handle handle, BlockUse use)
{
    size = rounded(std::max(size, 1u));  // the data of an empty block would lie in the next one
    auto block = heap.first;
    while (block && (block->in_use || block->size < size)) block = block->next;
    if (!block) fail_to_find(size, heap);

    split_if_larger(heap, block, size);
    take(*block, handle, use);
    return data_of(block);
}

GAME_ROUTINE(0x80097470, Ptr<void>, heap_alloc)(Ptr<Heap> heap, u32 size)
{
    const Lock lock(heap_mutex);
    return heap_alloc_unlocked(size, heap_or_main(heap), nullptr, BlockUse::Data);
}

GAME_ROUTINE(0x800974EC, Handle, heap_alloc_tracked)(Ptr<Heap> heap, u32 size)
{
    const Lock lock(heap_mutex);
    Heap& chosen = heap_or_main(heap);
    const Handle handle = free_handle(chosen);
    *handle = heap_alloc_unlocked(size, chosen, handle, BlockUse::Data);
    return handle;
}

GAME_ROUTINE(0x800CC3C0, Ptr<void>, heap_alloc_top)(Ptr<Heap> heap, u32 size)
{
    const Lock lock(heap_mutex);
    Heap& chosen = heap_or_main(heap);
    size = rounded(std::max(size, 1u));
    auto block = chosen.last;
    while (block && (block->in_use || block->size < size)) block = block->previous;
    if (!block) fail_to_find(size, chosen);

    if (block->size - size >= 2 * header_size) {
        split(chosen, block, block->size - size - header_size);
        block = block->next;
    }
    take(*block, nullptr, BlockUse::Data);
    return data_of(block);
}

// Lets a free block begin at a place inside it.
static Ptr<HeapBlock> begin_at(Heap& heap, Ptr<HeapBlock> block, Ptr<HeapBlock> place)
{
    const u32 gap = place.address - block.address;
    if (gap == 0) return block;
    if (gap >= 2 * header_size) {
        split(heap, block, gap - header_size);
        return block->next;
    }
    // Too little for a block: the one before takes it.
    const auto before = block->previous, next = block->next;
    const u32 size = block->size - gap;
    before->size += gap;
    place->marker = marker;
    place->size = size;
    link(heap, before, place);
    link(heap, place, next);
    return place;
}

GAME_ROUTINE(0x800A0FDC, Ptr<void>, overlay_reserve_region)(Ptr<void> start, u32 size)
{
    const Lock lock(heap_mutex);
    size = rounded(size);
    const Ptr<HeapBlock> place{start.address - header_size};
    const auto heap = heap_find_owner(place);
    auto block = heap ? heap_find_block(*heap, place, BlockUse::Data) : nullptr;
    if (!block || block->in_use || start.address + size > data_of(block).address + block->size)
        base::fail("The memory of the overlay at %08X is in use", start.address);

    block = begin_at(*heap, block, place);
    split_if_larger(*heap, block, size);
    take(*block, nullptr, BlockUse::Data);
    return start;
}

GAME_ROUTINE(0x800CBBD4, void, heap_block_resize)(Ptr<void> address, u32 size)
{
    const Lock lock(heap_mutex);
    const auto block = find_block(address);
    if (!block) return;

    Heap& heap = *heap_find_owner(block);
    size = rounded(std::max(size, 1u));
    if (block->next && !block->next->in_use) absorb_next(heap, block);
    if (block->size < size) fail_to_find(size, heap);
    split_if_larger(heap, block, size);
}

// To the first free block that is large enough, or against the block before the free one that it follows.
static bool move_down(Heap& heap, Ptr<HeapBlock> block)
{
    auto target = heap.first;
    while (target != block && (target->in_use || (target->size < block->size && target->next != block))) target = target->next;
    const Handle handle = block->handle;
    if (target == block || !handle) return false;

    const auto data = data_of(block);
    const u32 size = block->size;
    const bool follows = target->next == block;
    take(*target, handle, BlockUse::Data);
    target->references = block->references;
    block->handle = nullptr;
    *handle = data_of(target);
    if (follows) {
        target->size += header_size + size;
        link(heap, target, block->next);
    }
    game_memmove(data_of(target), data, size);
    split_if_larger(heap, target, size);
    heap_free_unlocked(follows ? data_of(target->next) : data, BlockUse::Data);  // joins what is left with its neighbours
    return true;
}

GAME_ROUTINE(0x800CB9D0, void, heap_block_move_down)(Ptr<void> address)
{
    const Lock lock(heap_mutex);
    if (const auto block = find_block(address)) move_down(*heap_find_owner(block), block);
}

static bool is_forgotten(const HeapBlock& block)
{
    return block.in_use && block.use == BlockUse::Data && !block.handle && !block.references;
}

GAME_ROUTINE(0x800A51E0, void, compact_heap)(Ptr<Heap> heap)
{
    const Lock lock(heap_mutex);
    Heap& chosen = heap_or_main(heap);
    for (auto block = chosen.first; block;) {
        const auto before = block->previous;
        const bool forgotten = is_forgotten(*block);
        if (forgotten) heap_free_unlocked(data_of(block), BlockUse::Data);
        if (!forgotten) block = block->next;
        else block = before ? before : chosen.first;
    }
    for (auto block = chosen.first; block;) {
        const auto before = block->previous;
        const bool moved = block->in_use && !block->references && move_down(chosen, block);
        block = moved ? before->next : block->next;
    }
}

GAME_ROUTINE(0x80095FD8, void, heap_free_unlocked, a1, a2)(Ptr<void> address, BlockUse use)
{
    const auto heap = heap_find_owner(address);
    const auto block = heap ? heap_find_block(*heap, address, use) : nullptr;
    if (!block) return;

    heap_fill_freed(data_of(block), block->size);
    if (block->handle) *block->handle = nullptr;
    mark_free(*block);
    if (block->next && !block->next->in_use) absorb_next(*heap, block);
    if (block->previous && !block->previous->in_use) absorb_next(*heap, block->previous);
}

GAME_ROUTINE(0x800960D4, void, heap_free)(Ptr<void> address)
{
    const Lock lock(heap_mutex);
    heap_free_unlocked(address, BlockUse::Data);
}

GAME_ROUTINE(0x80095EC0, void, heap_fill_freed)(Ptr<void> start, u32 size)
{
    for (u32 i = 0; i < size / 4; ++i) start.as<u32>()[i] = freed_word;
}

GAME_ROUTINE(0x80095F8C, Ptr<Heap>, heap_find_owner)(Ptr<void> address)
{
    Ptr<Heap> owner;
    for (Ptr<Heap> heap = heap_list; heap; heap = heap->next)
        if (heap->first <= address && address < heap->end) owner = heap;  // the innermost comes last
    return owner;
}

GAME_ROUTINE(0x80095EF4, Ptr<HeapBlock>, heap_find_block)(Heap& heap, Ptr<void> address, BlockUse use)
{
    for (auto table = address_of(heap.table); table && table->handles; table = table->next)
        if (table->handles <= address && address < table->handles + table->count) {
            address = *address.as<Ptr<void>>();
            break;
        }

    for (auto block = heap.first; block; block = block->next)
        if (block->use == use && block <= address && (!block->next || address < block->next)) return block;
    return nullptr;
}

MemoryRange heap_range_around(Ptr<void> address)
{
    if (heap_list) {
        const Lock lock(heap_mutex);
        if (const auto block = find_block(address)) return {data_of(block).address, data_of(block).address + block->size};
    }
    return {memory_start, memory_start + guest::memory_size};
}

GAME_ROUTINE(0x8009731C, u32, heap_block_size)(Ptr<void> address)
{
    const Lock lock(heap_mutex);
    const auto block = find_block(address);
    return block ? block->size : 0;
}

GAME_ROUTINE(0x800E79F8, u32, game_heap_largest_free)(Ptr<Heap> heap)
{
    const Lock lock(heap_mutex);
    return largest_free(heap_or_main(heap));
}

GAME_ROUTINE(0x800BAF98, u32, heap_free_total)(Ptr<Heap> heap)
{
    const Lock lock(heap_mutex);
    u32 total = 0;
    for (auto block = heap_or_main(heap).first; block; block = block->next)
        if (!block->in_use) total += block->size;
    return total;
}

GAME_ROUTINE(0x800962D4, void, heap_block_ref)(Ptr<void> address, bool drop)
{
    const Lock lock(heap_mutex);
    const auto block = find_block(address);
    if (block && !block->handle) count_reference(*block, drop ? -1 : 1);
}

GAME_ROUTINE(0x800E7980, void, heap_block_addref)(Ptr<void> address)
{
    const Lock lock(heap_mutex);
    if (const auto block = find_block(address)) count_reference(*block, 1);
}

GAME_ROUTINE(0x800E7914, void, heap_block_unref)(Ptr<void> address)
{
    const Lock lock(heap_mutex);
    if (const auto block = find_block(address)) count_reference(*block, -1);
}

}
