// Follows what the console's video interface shows, and decides when the window gets which picture.
#pragma once

#include "renderer/present/configuration.h"
#include "renderer/record/workload.h"

namespace Vantor {

class ScreenUpdates {
    VI current;
    VIHistory history;
    std::optional<VI> newest;  // what will be shown of the last workload, until a retrace has shown something
    u32 retraces = 0;          // since the picture changed
    u32 standing = 0;          // retraces since there was anything new to show
    u64 memoryHash = 0;
    bool isBlack = false;

    std::optional<VI> findNew(const VI& vi, std::span<const u8> memory, PresentationMode mode);

public:
    // At each retrace, with the picture's bytes when only the game's own code has drawn it. Gives what is to be shown now.
    std::optional<VI> update(const VI& vi, std::span<const u8> memory, PresentationMode mode);

    // For each workload. Gives what the interface will show of it: its last picture that was on the screen before.
    std::optional<VI> findPicture(const Workload& workload, const FramebufferManager& framebuffers);

    // Then the picture is shown again and again: menus lie over it, and go on when the game doesn't.
    bool isStanding() const { return standing > retraceRate / 4; }

    const VI& shown() const { return current; }
    u32 gameFrameRate() const { return history.gameFrameRate(retraceRate); }

    u32 retraceRate = console_retrace_rate;
};

// The bytes that the interface shows.
std::span<const u8> findInMemory(const VI& vi, const Rdram& rdram);

}
