// The console's texture memory, as the loads of a workload fill it.
#pragma once

#include "renderer/record/textures/images.h"

#include <array>

namespace Vantor {

class Tmem {
    std::array<u8, 4096> content{};   // in the console's byte order
    std::array<u32, 1024> loadIds{};  // which load wrote each four bytes; 0 for none
    std::array<LoadOperation, 512> lastLoads{};

    template <bool split> void fill(const LoadOperation& operation, u32 id, const auto& readWord);

public:
    static constexpr u32 size = 4096;
    static constexpr u32 half = size / 2;  // where palettes and the second halves of 32-bit texels begin

    void load(const Rdram& rdram, const LoadOperation& operation, u32 id);
    void forgetLoads() { loadIds.fill(0); }

    const std::array<u8, size>& bytes() const { return content; }

    // The load that wrote all of a part; 0 if there was more than one.
    u32 loadOf(u32 start, u32 length) const;

    // The last load that began at a place, which tiles name in the same way.
    const LoadOperation& lastLoadAt(u32 place) const { return lastLoads[place % lastLoads.size()]; }
};

}
