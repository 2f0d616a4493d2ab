#pragma once

#include "guest/memory.h"

namespace Vantor {

// What the player's settings say about recording. They may change between display lists.
struct RecordSettings {
    enum class Upscale2D { Original, ScaledOnly, All };

    bool developerMode = false;  // notes what a list does wrong
    bool threePointFiltering = true;
    Upscale2D upscale2D = Upscale2D::ScaledOnly;
    f32 aspectRatio = 4.0f / 3;  // of the picture that is shown

    bool renderToRam = false;  // the game may read what it draws
    bool copyWithGpu = true;   // textures that come from framebuffers are copies on the GPU
    bool fixLRWithScissor = true;
    bool fixBilerpMismatch = true;
    bool framebufferFastPath = true;
    bool reinterpretationFixULS = true;
    bool forceBranch = false;
    bool scaleLod = false;
    u32 seeThroughSortDepth = 0;  // see-through draws from lists at least so deep come after the solid ones; 0: never
    bool pipelinedSync = false;   // a sync that ends a list may be left to State::completeSync

    // What the GPU's targets are like.
    bool highPrecisionColor = false;
    u32 sampleCountShift = 0;
};

}
