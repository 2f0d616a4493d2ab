// The game's heaps. A heap is a range of memory, cut into blocks without gaps; the first free block that is large enough
// is handed out. Further heaps can lie inside blocks of others.
#pragma once

#include "os/messages.h"

namespace game {

enum class BlockUse : s8 {
    Data,
    Heap,  // what the heaps keep for themselves: handles, and whole heaps inside a block
};

// The place that holds the address of a block's data, for blocks that may move. Null while nobody has it.
using Handle = Ptr<Ptr<void>>;

// Stands before every block; the block's data follows.
struct HeapBlock {
    u32 marker;
    Ptr<HeapBlock> next;
    Ptr<HeapBlock> previous;
    u32 size;  // of the data
    Handle handle;
    Small<u8> in_use;
    Small<BlockUse> use;
    Small<u8> references;
    GAP(0x17, 0x20)
};

struct HeapHandleTable {
    u32 count;
    Handle handles;
    Ptr<HeapHandleTable> next;
};

struct Heap {
    u32 marker;
    Ptr<Heap> next;
    Ptr<HeapBlock> first;
    Ptr<HeapBlock> last;
    Ptr<void> end;
    Small<u16> more_handles;  // in each further table
    GAP(0x16, 0x18)
    HeapHandleTable table;
};
static_assert(sizeof(Heap) == 36);

// The main heap, then the heaps inside others, the outer ones first.
inline const Live<Ptr<Heap>> heap_list{0x801527C8};
inline constexpr Global<MessageQueue> heap_mutex{0x80152770};
inline const Live<u8> expansion_memory_flag{0x80156994};  // whether there are more than 4 MiB

// Once at boot: lays the main heap over all memory behind the game's own.
extern Routine<void(u16 handles, u16 more_handles)> init_heap_mutex;

// These take the lock. A null heap stands for the main one. An address may lie anywhere in a block, or be its handle's.
extern Routine<Ptr<void>(Ptr<Heap> heap, u32 size)> heap_alloc;
extern Routine<Handle(Ptr<Heap> heap, u32 size)> heap_alloc_tracked;
extern Routine<void(Ptr<void> address)> heap_free;
extern Routine<u32(Ptr<void> address)> heap_block_size;
extern Routine<void(Ptr<void> address, bool drop)> heap_block_ref;  // leaves blocks with a handle alone
extern Routine<Ptr<Heap>(Ptr<Heap> parent, u32 size, u16 handles, u16 more_handles)> game_heap_create;  // null without room
extern Routine<void(Ptr<Heap> heap)> game_heap_destroy;
extern Routine<Ptr<void>(Ptr<Heap> heap, u32 size)> heap_alloc_top;           // in the highest place, for a short time
extern Routine<Ptr<void>(Ptr<void> start, u32 size)> overlay_reserve_region;  // at this very place, which must be free
extern Routine<void(Ptr<void> address, u32 size)> heap_block_resize;          // into the free block behind it
extern Routine<void(Ptr<void> address)> heap_block_move_down;                 // only blocks with a handle can move
extern Routine<void(Ptr<Heap> heap)> compact_heap;  // frees what has neither handle nor references, and closes the gaps
extern Routine<u32(Ptr<Heap> heap)> game_heap_largest_free, heap_free_total;

// What belongs together around an address: its block, or all memory for what lies in no heap.
struct MemoryRange {
    u32 start, end;
};
MemoryRange heap_range_around(Ptr<void> address);

// For these the caller holds the lock.
extern Routine<Ptr<void>(u32 size, Heap& heap, Handle handle, BlockUse use)> heap_alloc_unlocked;
extern Routine<void(Ptr<void> address, BlockUse use)> heap_free_unlocked;
extern Routine<Ptr<Heap>(Ptr<void> address)> heap_find_owner;
extern Routine<Ptr<HeapBlock>(Heap& heap, Ptr<void> address, BlockUse use)> heap_find_block;

}
