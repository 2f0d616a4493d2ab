// What C++ and the shaders share.
#pragma once

#include "guest/memory.h"

#include <array>
#include <cstring>

namespace Vantor {

using Float2 = std::array<f32, 2>;
using Float3 = std::array<f32, 3>;
using Float4 = std::array<f32, 4>;

// The shaders' own names.
using uint = u32;
using vec2 = Float2;
using vec3 = Float3;
using vec4 = Float4;
using ivec2 = std::array<s32, 2>;
using uvec2 = std::array<u32, 2>;
#include "renderer/shaders/parts/bindings.h"
#include "renderer/shaders/parts/flags.h"
#include "renderer/shaders/parts/records.glsl"

// Compares bytes, not values: 0.0 and -0.0 differ, equal NaN bits match, and padding counts too,
// so records meant to be equal need the same bytes in their padding.
inline bool operator==(const RDPParams& a, const RDPParams& b) { return std::memcmp(&a, &b, sizeof a) == 0; }
inline bool operator==(const RenderParams& a, const RenderParams& b) { return std::memcmp(&a, &b, sizeof a) == 0; }
inline bool operator==(const RSPViewport& a, const RSPViewport& b) { return std::memcmp(&a, &b, sizeof a) == 0; }

// GLSL's block layouts align a vec3 to 16 bytes, but a std::array of three f32 only to 4, so a
// member that shifts on one side alone has to stop the build. From keyCenter at 80 to convertK at
// 112 there are 32 bytes, room for two such vectors of 12 bytes, each filled up to 16.
static_assert(sizeof(RDPParams) == 144 && offsetof(RDPParams, keyCenter) == 80 && offsetof(RDPParams, convertK) == 112);
static_assert(sizeof(RenderParams) == 20 && offsetof(RenderParams, flags) == 16);
// Four bytes a field: seven come before shifts (28 / 4), and six more before cms (52 / 4).
static_assert(sizeof(RDPTile) == 64 && offsetof(RDPTile, shifts) == 28 && offsetof(RDPTile, cms) == 52);
static_assert(sizeof(GPUTile) == 64 && offsetof(GPUTile, textureDimensions) == 32 && offsetof(GPUTile, flags) == 48);
static_assert(sizeof(RSPViewport) == 32 && offsetof(RSPViewport, translate) == 16);
static_assert(sizeof(RSPFog) == 8);
static_assert(sizeof(RSPLight) == 48 && offsetof(RSPLight, col) == 16 && offsetof(RSPLight, colc) == 32);
static_assert(sizeof(RSPLookAt) == 32 && offsetof(RSPLookAt, y) == 16);
static_assert(sizeof(RenderIndices) == 20);
static_assert(sizeof(FrameParams) == 12);
static_assert(sizeof(FramebufferParams) == 20 && offsetof(FramebufferParams, horizontalMisalignment) == 16);
static_assert(sizeof(RasterParams) == 32 && offsetof(RasterParams, screenScale) == 16);

}
