// Follows what the console's video interface shows.
#pragma once

#include "renderer/record/workload.h"

namespace Vantor {

class ScreenUpdates {
    VI current;
    VIHistory history;
    u32 retraces = 0;  // since the picture changed
    u64 memoryHash = 0;
    bool isBlack = false;

public:
    // At each retrace, with the picture's bytes when only the game's own code has drawn it. True when this is the time to show
    // it: what the GPU draws is shown before.
    bool update(const VI& vi, std::span<const u8> memory);

    // What the interface will show of a workload: the last picture in it that was on the screen before. Null without one.
    const VI* findPicture(const Workload& workload, const FramebufferManager& framebuffers) const;

    const VI& shown() const { return current; }
    u32 gameFrameRate() const { return history.gameFrameRate(); }
};

// The bytes that the interface shows. Empty when the GPU has drawn there.
std::span<const u8> findInMemory(const VI& vi, const FramebufferManager& framebuffers, const Rdram& rdram);

}
