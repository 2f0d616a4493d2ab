// The console's memory as an audio task reaches it. Whatever address a task names lies inside it.
#pragma once

#include "guest/memory.h"

namespace dravik {

class TaskMemory {
    static constexpr u32 address_mask = 0xFFFFFF;

    u8* start;
    u32 alignment;

    template <class T> auto& at(u32 address) const
    {
        constexpr u32 misalignment = std::is_class_v<T> ? 3 : sizeof(T) - 1;
        return *reinterpret_cast<typename guest::Stored<T>::Type*>(start + (address & address_mask & ~misalignment));
    }

public:
    // So much must lie behind the start: a record may begin at the last address.
    static constexpr std::size_t size = address_mask + 1 + 0x1000;

    // Each transfer begins at its address rounded down to the alignment.
    explicit TaskMemory(u8* start, u32 alignment = 1) : start(start), alignment(alignment) {}

    u32 transfer_start(u32 address) const { return address & address_mask & -alignment; }

    template <class Record> Record& record(guest::Ptr<Record> place) const { return at<Record>(transfer_start(place.address)); }

    template <class T> void read(u32 address, std::span<T> values) const
    {
        address = transfer_start(address);
        for (T& value : values) value = at<T>(std::exchange(address, address + sizeof(T)));
    }

    template <class T> void write(u32 address, std::span<const T> values) const
    {
        address = transfer_start(address);
        for (const T value : values) at<T>(std::exchange(address, address + sizeof(T))) = value;
    }
};

}
