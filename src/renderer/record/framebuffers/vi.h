// What the console's video interface is set to show.
#pragma once

#include "guest/memory.h"

#include <array>

namespace Vantor {

constexpr u32 console_retrace_rate = 60;

struct VI {
    struct Size {
        u32 width = 0, height = 0;
        friend bool operator==(const Size&, const Size&) = default;
    };

    // The registers, in the console's order.
    u32 status = 0, origin = 0, width = 0, vIntr = 0, vCurrent = 0, burst = 0, vSync = 0, hSync = 0, leap = 0;
    u32 hVideo = 0, vVideo = 0, vBurst = 0, xScale = 0, yScale = 0;
    // No registers: how far the player moves the picture, in its own pixels and lines, and its greatest height (0 for any).
    s32 right = 0, down = 0;
    u32 heightLimit = 0;

    bool visible() const;
    bool showsPicture() const { return visible() && resolution().width; }  // else the screen is black
    u8 pixelSizeShift() const;
    u32 fbAddress() const;
    Size resolution() const;
    u32 originLineOffset(u32 address) const;
    f32 gamma() const;
    f32 pixelAspect() const;

    f32 xScaleFactor() const { return 1024.0f / f32(xScale & 0xFFF); }
    f32 yScaleFactor() const { return 1024.0f / f32(yScale & 0xFFF); }
    f32 xScaleOffset() const { return f32(xScale >> 16 & 0xFFF) / 1024; }
    f32 yScaleOffset() const { return f32(yScale >> 16 & 0xFFF) / 1024; }
    u32 linesShown() const;  // in half lines; 0 when the range ends before it starts

    bool sameDisplayGeometry(const VI& other) const;
    bool differs(const VI& other) const;
};

// The last pictures, and for how many retraces each was shown.
class VIHistory {
public:
    struct Entry {
        VI vi;
        u32 width = 0;
    };

    void push(const VI& vi, u32 width);
    const std::array<Entry, 3>& all() const { return entries; }
    void pushFrameVICount(u32 retraces);
    u32 gameFrameRate(u32 retraceRate = console_retrace_rate) const;  // 0 while it changes

private:
    std::array<Entry, 3> entries;
    std::array<u32, 3> counts{};
    u32 entry = 0, count = 0;
};

}
