// A copy of the memory that a workload's textures are loaded from, so that the game may write there meanwhile.
#pragma once

#include "renderer/record/textures/images.h"

#include <vector>

namespace Vantor {

class LoadSources {
    static constexpr u32 size = 8 << 20;  // all that the game itself has

    std::vector<u8> content;
    std::vector<std::pair<u32, u32>> ranges;

public:
    // False when a load reads beyond the game's own memory.
    bool snapshot(const Rdram& rdram, std::span<const LoadOperation> loads);

    // What those loads read stands at its address.
    Rdram memory() { return {content.data(), u32(content.size())}; }
};

}
