// Colours and depths as the console packs them, and small calculations for whoever shows them.
#pragma once

#include "renderer/shaders/parts/records.h"

namespace Vantor {

inline Float4 colorFromRGBA8(u32 color)
{
    return {f32(color >> 24) / 255, f32(color >> 16 & 255) / 255, f32(color >> 8 & 255) / 255, f32(color & 255) / 255};
}
Float4 colorFromRGBA5551(u16 color);
Float4 decodeFillColor(u32 color, u8 siz);  // four pixels of 8 bits, two of 16, or one of 32
u32 colorToRGBA8(const Float4& color);
f32 decodeDepth16(u16 depth);  // 0 near to 1 far

// From 0 to below 1.
f32 randomFloat(u32& state);

}
