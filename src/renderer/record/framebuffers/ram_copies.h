// Copies of the memory of framebuffers, as it was before a framebuffer pair was drawn: the game may write there meanwhile.
#pragma once

#include "guest/memory.h"

#include <span>
#include <vector>

namespace Vantor {

class RdramCopyBuffer {
    struct Copy {
        u32 pair, address;
        std::size_t offset, size;
    };
    std::vector<u8> content;
    std::vector<Copy> copies;

public:
    void clear();
    void append(u32 pair, u32 address, std::span<const u8> bytes);
    std::span<const u8> find(u32 pair, u32 address) const;  // the last one that this pair can see
};

}
