// What the blender of a draw call does, and how closely a GPU can follow it.
#pragma once

#include "renderer/record/workload.h"

namespace Vantor {

struct BlenderAnalysis {
    struct Pass {
        bool passesThrough = false, mayOverflow = false, usesFramebuffer = false;
    };

    u32 cyclesUsed = 0, cyclesComputed = 0;
    std::array<Pass, 2> passes{};  // of the cycles that are computed
    bool isSimple = true;          // the GPU's own blending does it
    u32 approximation = 0;         // which one stands for it otherwise; 0 for none

    bool isFast() const { return isSimple || approximation != 0; }
};

BlenderAnalysis analyzeBlender(const OtherMode& mode);

}
