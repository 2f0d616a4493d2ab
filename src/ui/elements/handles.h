// The numbers by which mods know contexts, styles and elements, and the table that gives them out.
#pragma once

#include "base/errors.h"

#include <cstdint>
#include <deque>
#include <utility>

namespace zarnui {

// A style or an element within its context.
struct ResourceId {
    static constexpr uint32_t element_mark = 1u << 30;

    uint32_t value = ~0u;  // none

    bool operator==(const ResourceId&) const = default;
};

// A handle is a slot's index with its version above it, so one whose value is gone finds nothing.
template <class T> class SlotTable {
    static constexpr uint32_t index_bits = 20, index_mask = (1u << index_bits) - 1, last_version = 1023;
    static constexpr std::size_t resting_slots = 64;  // so that versions come round slowly

    struct Slot {
        T value = {};
        uint32_t version = 1;
        bool is_free = false;
    };
    std::deque<Slot> slots;  // values never move
    std::deque<uint32_t> free_slots;

public:
    uint32_t insert(T value = {})
    {
        auto index = uint32_t(slots.size());
        if (free_slots.size() > resting_slots) {
            index = free_slots.front();
            free_slots.pop_front();
        } else {
            if (index > index_mask) base::fail("The interface has no handles left");
            slots.emplace_back();
        }
        slots[index].value = std::move(value);
        slots[index].is_free = false;
        return index | slots[index].version << index_bits;
    }

    T* find(uint32_t handle)
    {
        const uint32_t index = handle & index_mask, version = handle >> index_bits & last_version;
        return index < slots.size() && !slots[index].is_free && slots[index].version == version ? &slots[index].value : nullptr;
    }

    // The handle must be one that is found. A slot whose versions are used up is never used again.
    T pop(uint32_t handle)
    {
        Slot& slot = slots[handle & index_mask];
        slot.is_free = true;
        if (++slot.version <= last_version) free_slots.push_back(handle & index_mask);
        return std::exchange(slot.value, {});
    }

    std::deque<uint32_t> handles() const
    {
        std::deque<uint32_t> live;
        for (uint32_t index = 0; index < slots.size(); ++index)
            if (!slots[index].is_free) live.push_back(index | slots[index].version << index_bits);
        return live;
    }
};

}
