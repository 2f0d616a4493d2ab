// The console's memory as display lists name it. Their addresses are outside input: nothing else here reads memory by them.
#pragma once

#include "guest/memory.h"

#include <algorithm>
#include <span>

namespace Vantor {

using guest::Small;

class Rdram {
    u8* memory;
    u32 size;

public:
    Rdram(u8* memory, u32 size) : memory(memory), size(size) {}

    bool holds(u32 address, u64 bytes) const { return bytes <= size && address <= size - bytes; }

    // Records as guest/memory.h describes them. Null where memory ends before the last of them.
    template <class T> const T* at(u32 address, u64 count = 1) const
    {
        return address % 4 == 0 && holds(address, count * sizeof(T)) ? reinterpret_cast<const T*>(memory + address) : nullptr;
    }

    // As the PC holds them: each word in host order. Empty where memory ends before the last of them.
    std::span<const u8> bytes(u32 address, u32 count) const
    {
        return holds(address, count) ? std::span<const u8>{memory + address, count} : std::span<const u8>{};
    }

    std::span<const u8> bytesUpTo(u32 address, u32 count) const
    {
        return address < size ? std::span<const u8>{memory + address, std::min(count, size - address)} : std::span<const u8>{};
    }

    const u8* end() const { return memory + size; }

    u8 byte(u32 address) const { return holds(address, 1) ? memory[address ^ 3] : u8(0); }

    void write(u32 address, u32 word)
    {
        if (address % 4 == 0 && holds(address, 4)) *reinterpret_cast<u32*>(memory + address) = word;
    }

    // Bytes as the console has them.
    void write(u32 address, std::span<const u8> content)
    {
        if (!holds(address, content.size())) return;
        for (const u8 byte : content) memory[address++ ^ 3] = byte;
    }
};

}
