#pragma once

#include "guest/memory.h"

namespace Vantor {

// How closely the console is followed.
struct EmulatorConfiguration {
    bool postBlendNoise = true, postBlendNoiseNegative = false;
    bool renderToRam = true;  // the game may read what it draws
    bool copyWithGpu = true;  // textures that come from framebuffers are copies on the GPU
};

// Where the renderer may do better than the console.
struct EnhancementConfiguration {
    bool reinterpretationFixUls = true;
    bool rectFixLrWithScissor = true;
    bool f3dexForceBranch = false;
    bool s2dexFixBilerpMismatch = true;
    bool framebufferFastPath = true;
    bool textureScaleLod = false;
    u32 seeThroughSortDepth = 0;  // see-through draws from lists at least so deep come after the solid ones; 0: never
};

// What the player's settings say about recording. They may change between display lists.
struct RecordSettings {
    enum class Upscale2D { Original, ScaledOnly, All };

    EmulatorConfiguration emulator{.renderToRam = false};
    EnhancementConfiguration enhancement;

    bool developerMode = false;  // notes what a list does wrong
    bool threePointFiltering = true;
    Upscale2D upscale2D = Upscale2D::ScaledOnly;
    f32 aspectRatio = 4.0f / 3;  // of the picture that is shown
    bool pipelinedSync = false;  // a sync that ends a list may be left to State::completeSync

    // What the GPU's targets are like.
    bool highPrecisionColor = false;
    u32 sampleCountShift = 0;
};

}
