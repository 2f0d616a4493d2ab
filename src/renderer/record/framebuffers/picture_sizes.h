// Sizes of pictures, on which recording and drawing must agree.
#pragma once

#include "guest/memory.h"

#include <cmath>

namespace Vantor {

constexpr u32 largest_picture = 16384;  // in each direction

// A copy gets a texture with some room, which serves copies of nearly the same size later.
constexpr u32 roundUpTexture(u32 size) { return (size + 31) & ~31u; }

inline u32 scaled(u32 size, f32 scale) { return u32(std::lround(f32(size) * scale)); }

}
