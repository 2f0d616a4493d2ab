// How a workload is drawn: what the player's settings come to, and what the inspector wants to see.
#pragma once

#include "renderer/shaders/parts/records.h"

namespace Vantor {

struct DrawSettings {
    Float2 resolutionScale{1, 1};  // the horizontal one also makes the picture wider
    u32 downsampleFactor = 1;
    float consoleAspect = 4.0f / 3, targetAspect = 4.0f / 3;
    float originStrength = 1;   // see PictureScale
    u32 screenHeight = 0;       // of what the video interface shows
    float frameWeight = 1;      // how far between the previous frame and this one
    float prevFrameWeight = 0;  // the same of the frame that was drawn before

    bool generalShaderOnly = false, showsGeneralShader = false;
    bool postBlendNoise = false, postBlendNoiseNegative = false;
    u32 firstPair = 0, endPair = ~0u;  // which framebuffer pairs are drawn
    u32 callLimit = ~0u;
    bool measuresTime = false;  // see WorkloadRenderer::gpuTimes
};

}
