// The game's lights, as lists give them.
#pragma once

#include "renderer/shaders/parts/records.h"

namespace Vantor {

struct RawLight {
    std::array<u32, 4> words{};

    u8 byte(u32 offset) const { return u8(words[offset / 4] >> (24 - offset % 4 * 8)); }
    s16 half(u32 offset) const { return s16(words[offset / 4] >> (16 - offset % 4 * 8)); }
    Float3 color(u32 offset = 0) const;
    Float3 direction() const;
    bool isPoint() const { return byte(3) != 0; }  // where the microcode has such
};
static_assert(sizeof(RawLight) == 16);

// Those that light the next vertices.
struct LightSet {
    static constexpr u32 slot_count = 8;

    std::array<RawLight, slot_count> slots{};
    u32 count = 0;  // the ambient light follows them
};

}
