/*
 * Works out from the video interface's raw registers where the picture starts, how large it is and
 * what shape its pixels have. Nothing is cached, and an empty size from resolution() means that
 * there is no picture to measure. VIHistory keeps three pictures and three retrace counts in rings
 * that turn separately.
 */
#include "renderer/record/framebuffers/vi.h"

#include "renderer/record/textures/images.h"

#include <algorithm>
#include <cmath>

namespace Vantor {

// The registers' fields.
constexpr u32 serrate = 0x40, gamma_on = 8, pal_lines = 601;
constexpr u32 video_range = 0x3FF03FF, scale_fields = 0xFFF0FFF;

static u32 pixelType(const VI& vi) { return vi.status & 3; }
// The start is in the upper half and the end in the lower, so a reversed range gives a negative
// length.
static s32 length(u32 range) { return s32(range & 0x3FF) - s32(range >> 16 & 0x3FF); }

bool VI::visible() const { return pixelType(*this) && (hVideo >> 16 & 0x3FF); }

u8 VI::pixelSizeShift() const { return std::array<u8, 4>{0, 0, Bits16, Bits32}[pixelType(*this)]; }

u32 VI::linesShown() const { return u32(std::max(length(vVideo), 0)); }

// The interface begins a line late, and an interlaced picture one or two.
u32 VI::fbAddress() const
{
    if (pixelType(*this) < 2) return origin;
    const u32 line = width << (pixelType(*this) - 1);
    // 320 pixels of type 2 make a line of 640 bytes; an interlaced picture goes back 640 or 1280,
    // by the lowest bit of vCurrent.
    const u32 offset = status & serrate ? line * (1 + (vCurrent & 1)) : line;
    return origin < offset ? origin : origin - offset;
}

VI::Size VI::resolution() const
{
    if (!linesShown() || !width || !(xScale & 0xFFF) || !(yScale & 0xFFF)) return {};
    // A width of 1280 shown over 640 at scale 1 is halved, as 1280 / 1.875 is about 683.
    const bool halved = status & serrate && f32(width) / 1.875f > f32(length(hVideo)) / xScaleFactor();
    const u32 shownWidth = halved ? width / 2 : width;
    const s64 lines = std::lround(f32(linesShown()) / (2 * yScaleFactor() * (f32(shownWidth) / f32(width))));
    if (!shownWidth || !lines) return {};
    // Rounds to a multiple of 4: 237 lines become 239 / 4, rounded to 60, and so 240.
    const u32 height = 4 * u32(std::lround(f32(lines + 2) * 0.25f));
    return {shownWidth, heightLimit ? std::min(height, heightLimit) : height};
}

u32 VI::originLineOffset(u32 address) const
{
    const u32 rowBytes = resolution().width << pixelSizeShift() >> 1;
    return pixelType(*this) < 2 || !rowBytes || origin <= address ? 0 : std::min((origin - address) / rowBytes, 2u);
}

f32 VI::gamma() const { return status & gamma_on ? 1 / 2.2f : 1; }

f32 VI::pixelAspect() const
{
    const Size size = resolution();
    if (!size.width || !size.height) return 1;
    const f32 lines = vSync >= pal_lines ? 576 : 480;
    const f32 horizontal = 4.0f / 3 * xScaleFactor() / 640;
    const f32 vertical = 2 * yScaleFactor() * (f32(size.width) / f32(width)) / lines;
    const f32 aspect = horizontal / vertical;
    // Implausible shapes and those within 3% of square count as square.
    return aspect < 0.25f || aspect > 4 || std::abs(aspect - 1) < 0.03f ? 1 : aspect;
}

bool VI::sameDisplayGeometry(const VI& other) const
{
    return width == other.width && !((hVideo ^ other.hVideo) & video_range) && !((vVideo ^ other.vVideo) & video_range) &&
           !((xScale ^ other.xScale) & scale_fields) && !((yScale ^ other.yScale) & scale_fields);
}

bool VI::differs(const VI& other) const
{
    const auto registers = [](const VI& vi) {
        return std::array{vi.status, vi.origin, vi.width,  vi.vIntr,  vi.vCurrent, vi.burst,  vi.vSync,
                          vi.hSync,  vi.leap,   vi.hVideo, vi.vVideo, vi.vBurst,   vi.xScale, vi.yScale};
    };
    return registers(*this) != registers(other);
}

void VIHistory::push(const VI& vi, u32 width)
{
    entry = (entry + 1) % 3;
    entries[entry] = {vi, width};
}

void VIHistory::pushFrameVICount(u32 retraces)
{
    count = (count + 1) % 3;
    counts[count] = retraces;
}

u32 VIHistory::gameFrameRate(u32 retraceRate) const
{
    // Counts of 2, 2, 2 at 60 retraces give 30. The zeros at the start give 0.
    return counts[0] && counts[0] == counts[1] && counts[1] == counts[2] ? retraceRate / counts[0] : 0;
}

}
