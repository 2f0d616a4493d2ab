// The records of the sound system lie in blocks of the heap, and move between lists.
#pragma once

#include "game/core/data/heap.h"
#include "game/library/lists.h"
#include "game/library/memory.h"

namespace game {

// Zeroed, and kept when the heap is compacted.
template <class T> Ptr<T> allocate_records(s32 count)
{
    const u32 size = u32(count) * sizeof(T);
    const Ptr<void> block = heap_alloc(nullptr, size);
    heap_block_ref(block, false);
    game_memset(block, 0, size);
    return block.as<T>();
}

inline void insert_first(List& list, Ptr<void> record) { list_insert(list, record, list.first); }

// The work may take its record off the list.
template <class T> void for_each_in(const List& list, const auto& work)
{
    for (Ptr<T> record = list.first.as<T>(); record;) work(*std::exchange(record, record->next));
}

// Of records that tell by two flags which list holds them.
template <class T> struct SoundPool {
    const Live<Ptr<T>> records;  // null while there are none
    const Live<List> free, active;

    SoundPool(u32 records, u32 free, u32 active) : records(records), free(free), active(active) {}

    void create(s32 count) const
    {
        clear();
        records = allocate_records<T>(count);
        for (s32 i = 0; i < count; ++i) give_back(records[i]);
    }

    void destroy() const
    {
        const Ptr<T> block = records;
        records = nullptr;
        clear();
        if (block) heap_free(block);
    }

    void clear() const
    {
        clear_list(free);
        clear_list(active);
    }

    Ptr<T> take() const
    {
        const Ptr<T> record = free->first.template as<T>();
        list_remove(free, record);
        if (record) record->is_free = 0;
        return record;
    }

    void activate(T& record) const
    {
        insert_first(active, address_of(record));
        record.is_active = 1;
    }

    void give_back(T& record) const
    {
        if (record.is_active) list_remove(active, address_of(record));
        record.is_active = 0;
        insert_first(free, address_of(record));
        record.is_free = 1;
    }
};

}
