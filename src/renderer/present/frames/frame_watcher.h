// Who wants to know what becomes of the game's frames. Each function is called by one thread, which waits for it.
#pragma once

#include "renderer/draw/draw_settings.h"
#include "renderer/draw/placement.h"
#include "renderer/draw/workload_buffers.h"
#include "renderer/match/frame_matcher.h"

namespace Vantor {

// One of the game's frames, or one between two of them.
struct DrawnFrame {
    const Workload& workload;
    f32 weight;  // how far between the workload before and this one
    const DrawSettings& settings;
    std::span<const PictureScale> pictures;  // of each framebuffer pair; without a width where nothing was drawn
    const WorldVertices* world = nullptr;    // for who wants them, when the workload was matched
};

// The game's picture in the window, before it was fitted there.
struct ShownPixels {
    const u8* pixels;
    u32 width, height, rowBytes;
    bool has16Bits;  // for each of the four channels, else 8
    u64 present;
    u32 index, count;  // among the frames of one workload
    u64 workload;
};

class FrameWatcher {
public:
    virtual ~FrameWatcher() = default;

    virtual u32 displayRate() const = 0;  // frames a second, in place of the display's own; 0 for these
    virtual bool wantsWorldVertices() const { return false; }
    virtual void noteWorkload(const Workload& workload, const Matches* matches) = 0;  // null when it wasn't matched
    virtual void noteDrawn(const DrawnFrame& frame) = 0;
    virtual void noteShown(const ShownPixels& picture) = 0;
};

}
