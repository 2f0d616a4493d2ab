// Which draw calls cover a place of the window.
#pragma once

#include "renderer/draw/draw_settings.h"
#include "renderer/draw/placement.h"
#include "renderer/tools/inspector/tabs/debugger_state.h"

namespace Vantor {

// How the console's picture stands in the window.
struct PictureInWindow {
    VI vi;
    rhi::Rect place;
    DrawSettings settings;
    u32 maxTextureSize;

    PictureScale scaleOf(const FramebufferPair& pair) const;
};

// The nearest first. What is drawn flat lies the nearer the later it is drawn.
std::vector<CallPlace> pickDrawCalls(const Workload& workload, const PictureInWindow& picture, const Float2& point,
                                     const std::optional<Matrix>& movement);

}
