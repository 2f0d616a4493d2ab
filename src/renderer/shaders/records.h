// The records that C++ fills and the shaders read, byte for byte. records.glsl declares them once more for the shaders.
#pragma once

#include "guest/memory.h"

#include <array>

namespace Vantor {

using uint = u32;
#include "renderer/shaders/flags.h"

using Float2 = std::array<f32, 2>;
using Float3 = std::array<f32, 3>;
using Float4 = std::array<f32, 4>;

// What a draw call takes from the console's rasteriser, apart from its modes.
struct RDPParams {
    Float4 primColor;
    Float2 primLOD;
    Float2 primDepth;
    Float4 envColor;
    Float4 fogColor;
    Float4 blendColor;
    Float3 keyCenter;
    f32 keyCenterPad;
    Float3 keyScale;
    f32 keyScalePad;
    std::array<s32, 6> convertK;
    std::array<s32, 2> convertKPad;

    friend bool operator==(const RDPParams&, const RDPParams&) = default;
};
static_assert(sizeof(RDPParams) == 144 && offsetof(RDPParams, keyCenter) == 80 && offsetof(RDPParams, convertK) == 112);

// What chooses a draw call's shader.
struct RenderParams {
    u32 ccL, ccH;  // the colour combiner: the command's first word, then its second
    u32 omL, omH;  // the other mode
    u32 flags;     // renderRect and the like

    friend bool operator==(const RenderParams&, const RenderParams&) = default;
};
static_assert(sizeof(RenderParams) == 20 && offsetof(RenderParams, flags) == 16);

struct RDPTile {
    s32 fmt, siz, stride, address, palette, masks, maskt;
    f32 shifts, shiftt, uls, ult, lrs, lrt;
    s32 cms, cmt;
    u32 nativeSampler;  // the sampler that addresses texels like this tile; 0 for none
};
static_assert(sizeof(RDPTile) == 64 && offsetof(RDPTile, shifts) == 28 && offsetof(RDPTile, cms) == 52);

// Where the texels of a tile lie on the GPU.
struct GPUTile {
    Float2 ulScale, tcScale;
    std::array<u32, 2> texelShift, texelMask;
    Float3 textureDimensions;
    u32 textureIndex;
    u32 flags;  // tileFromCopy and the like
    u32 drawSlot;
    std::array<u32, 2> pad;
};
static_assert(sizeof(GPUTile) == 64 && offsetof(GPUTile, textureDimensions) == 32 && offsetof(GPUTile, flags) == 48);

struct RSPViewport {
    Float3 scale;
    f32 scalePad;
    Float3 translate;
    f32 translatePad;

    friend bool operator==(const RSPViewport&, const RSPViewport&) = default;
};
static_assert(sizeof(RSPViewport) == 32 && offsetof(RSPViewport, translate) == 16);

struct RSPFog {
    f32 mul, offset;
};
static_assert(sizeof(RSPFog) == 8);

struct RSPLight {
    Float3 posDir;  // a direction, or a position when kc is not 0
    u32 kc;
    Float3 col;
    u32 kl;
    Float3 colc;
    u32 kq;
};
static_assert(sizeof(RSPLight) == 48 && offsetof(RSPLight, col) == 16 && offsetof(RSPLight, colc) == 32);

struct RSPLookAt {
    Float3 x;
    f32 xPad;
    Float3 y;
    f32 yPad;
};
static_assert(sizeof(RSPLookAt) == 32 && offsetof(RSPLookAt, y) == 16);

// Where a draw call finds its other records.
struct RenderIndices {
    u32 instanceIndex, faceIndicesStart, rdpTileIndex, rdpTileCount, highlightColor;
};
static_assert(sizeof(RenderIndices) == 20);

struct FrameParams {
    u32 frameCount, viewUbershaders;
    f32 ditherNoiseStrength;
};
static_assert(sizeof(FrameParams) == 12);

struct FramebufferParams {
    Float2 resolution, resolutionScale;
    f32 horizontalMisalignment;
};
static_assert(sizeof(FramebufferParams) == 20 && offsetof(FramebufferParams, horizontalMisalignment) == 16);

// Push constants of a draw.
struct RasterParams {
    u32 renderIndex;  // its RenderIndices
    u32 padding0, padding1, padding2;
    Float2 screenScale, screenOffset;
};
static_assert(sizeof(RasterParams) == 32 && offsetof(RasterParams, screenScale) == 16);

// Push constants of the passes over vertices. The weights say how far between the previous frame and this one.
struct RSPProcessCB {
    u32 vertexStart, vertexCount;
    f32 prevFrameWeight, curFrameWeight;
};
static_assert(sizeof(RSPProcessCB) == 16);

struct RSPVertexTestZCB {
    Float2 resolutionScale;
    u32 vertexIndex, srcIndexStart, dstIndexStart, indexCount;
};
static_assert(sizeof(RSPVertexTestZCB) == 24 && offsetof(RSPVertexTestZCB, vertexIndex) == 8);

}
