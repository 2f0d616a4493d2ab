// Everything that can be set about the renderer. Only the player's part of it is stored.
#pragma once

#include "renderer/present/user_configuration.h"

namespace Vantor {

// How closely the console is followed.
struct EmulatorConfiguration {
    bool postBlendNoise = true, postBlendNoiseNegative = false;
    bool renderToRam = true;  // the game may read what it draws
    bool copyWithGpu = true;  // textures that come from framebuffers are copies on the GPU
};

enum class PresentationMode {
    Console,        // at the retrace, what the video interface shows
    SkipBuffering,  // at the retrace, the newest picture that it will show
    PresentEarly,   // that picture as soon as it is drawn
};

// Where the renderer may do better than the console.
struct EnhancementConfiguration {
    bool reinterpretationFixUls = true;
    PresentationMode presentationMode = PresentationMode::SkipBuffering;
    bool removeBlackBorders = true;  // else the picture is a part of the console's whole screen
    bool rectFixLrWithScissor = true;
    bool f3dexForceBranch = false;
    bool s2dexFixBilerpMismatch = true;
    bool framebufferFastPath = true;
    bool textureScaleLod = false;
    uint32_t seeThroughSortDepth = 0;
};

struct Configuration {
    UserConfiguration user = {};
    EmulatorConfiguration emulator = {};
    EnhancementConfiguration enhancement = {};

    // The keys of the developer mode.
    bool ubershadersOnly = false;     // no state gets a shader of its own
    bool ubershadersVisible = false;  // what has none stands out
    bool presentFromRam = false;      // the screen shows what the console's memory holds
    bool ignoresPacks = false;        // the game's own textures are drawn
};

}
