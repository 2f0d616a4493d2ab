/*
 * Converts packed colours and depths to floats and back, and makes repeatable random numbers from
 * a state that the caller keeps.
 */
#include "renderer/record/maths.h"

#include "renderer/record/textures/images.h"

#include <algorithm>
#include <cmath>

namespace Vantor {

Float4 colorFromRGBA5551(u16 color)
{
    const auto channel = [&](int shift) {
        const int value = color >> shift & 31;
        // The top three bits are repeated below, so that 31 becomes 248 + 7 = 255 and 0 stays 0.
        return f32(value << 3 | value >> 2) / 255;
    };
    return {channel(11), channel(6), channel(1), f32(color & 1)};
}

Float4 decodeFillColor(u32 color, u8 siz)
{
    switch (siz) {
    case Bits8: return colorFromRGBA8((color & 255) * 0x01010101);
    case Bits32: return colorFromRGBA8(color);
    default: return colorFromRGBA5551(u16(color));
    }
}

u32 colorToRGBA8(const Float4& color)
{
    u32 result = 0;
    for (const f32 channel : color) result = result << 8 | u32(std::nearbyint(std::clamp(channel * 255, 0.0f, 255.0f)));
    return result;
}

// Eleven bits, and how many bits of nearness stand above them.
f32 decodeDepth16(u16 depth)
{
    const u32 exponent = depth >> 13, mantissa = depth >> 2 & 0x7FF;
    const u32 shift = exponent < 6 ? 6 - exponent : 0;
    // Each exponent begins where the one before ends. The largest, 7 with mantissa 2047, gives
    // 2047 + 262144 - 2048 = 262143, which is exactly 1.
    return f32((mantissa << shift) + 0x40000 - (0x40000 >> exponent)) / 262143;
}

f32 randomFloat(u32& state)
{
    state = state * 1664525 + 1013904223;
    // An f32 holds 24 bits exactly, so nothing rounds up to 1.
    return f32(state & 0xFFFFFF) * 0x1p-24f;
}

}
