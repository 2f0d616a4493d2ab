#include "renderer/draw/raster_pipeline.h"

#include <algorithm>

namespace Vantor {

rhi::Multisampling createMultisampling(uint32_t sampleCount, bool samplePositions)
{
    struct Positions {
        uint32_t sampleCount;
        int8_t places[8][2];
    };
    constexpr Positions known[] = {
        {2, {{2, 2}, {6, 6}}},
        {4, {{3, 1}, {7, 3}, {1, 5}, {5, 7}}},
        {8, {{4, 2}, {3, 5}, {6, 4}, {2, 1}, {1, 6}, {0, 3}, {5, 7}, {7, 0}}},
    };
    if (!samplePositions || sampleCount < 2) return {};
    rhi::Multisampling result{sampleCount, {}, true};
    for (const Positions& positions : known)
        if (positions.sampleCount == sampleCount)
            for (std::size_t i = 0; i < sampleCount; ++i) std::ranges::copy(positions.places[i], result.positions[i]);
    return result;
}

enum Cycle { One, Two, Copy, Fill };

static bool bit(uint32_t mode, int number) { return mode >> number & 1; }
static uint32_t two_bits(uint32_t mode, int first) { return mode >> first & 3; }

// The blender mixes P × A + M × B. One of its sources is the colour in memory, one of its factors is zero.
static bool reads_memory(uint32_t omL, int p, int a, int m, int b)
{
    constexpr uint32_t memory = 1, zero = 3;
    return (two_bits(omL, p) == memory && two_bits(omL, a) != zero) || (two_bits(omL, m) == memory && two_bits(omL, b) != zero);
}

static bool blends(const RenderParams& params, uint32_t cycle)
{
    const bool isForced = bit(params.omL, 14);
    if (cycle == Two && (isForced ? reads_memory(params.omL, 28, 24, 20, 16) : two_bits(params.omL, 28) == 1)) return true;
    if (cycle == Fill) return false;
    if (cycle == One && !isForced) return two_bits(params.omL, 30) == 1;
    return reads_memory(params.omL, 30, 26, 22, 18);
}

rhi::GraphicsPipelineDesc createRasterPipelineDesc(const RenderParams& params)
{
    rhi::GraphicsPipelineDesc desc;
    desc.slots = {{0, 16}, {1, 8}, {2, 16}};
    desc.elements = {{0, 0, rhi::Format::R32G32B32A32_FLOAT, 0},   // position
                     {1, 1, rhi::Format::R32G32_FLOAT, 0},         // texture coordinate
                     {2, 2, rhi::Format::R32G32B32A32_FLOAT, 0}};  // colour
    desc.colorFormat = colorBufferFormat(params.flags & renderHighPrecisionColor);
    desc.depthFormat = depthBufferFormat;
    desc.depthClip = !(params.flags & renderNoNearClipping);

    const uint32_t cycle = two_bits(params.omH, 20);
    if (cycle != Copy) {
        constexpr uint32_t noDepthMode = 3;
        const bool compares = bit(params.omL, 4) && two_bits(params.omL, 10) != noDepthMode;
        desc.cull = params.flags & renderCulling ? rhi::Cull::Front : rhi::Cull::None;
        desc.depthWrite = bit(params.omL, 5);
        desc.depthTest = compares || desc.depthWrite;
        desc.depthCompare = compares ? rhi::Compare::Less : rhi::Compare::Always;
        if (blends(params, cycle)) {
            desc.blend.on = true;
            desc.blend.srcColor = rhi::Blend::Src1Alpha;
            desc.blend.dstColor = rhi::Blend::InvSrc1Alpha;
        }
    }
    if (bit(params.omL, 8)) {  // coverage adds up in the target's alpha
        desc.blend.on = true;
        desc.blend.dstAlpha = rhi::Blend::One;
    }
    return desc;
}

}
