/*
 * Derives the GPU's fixed state for a draw from its render parameters. createRasterPipelineDesc
 * reads the console's mode bits and sets depth, culling and blending from them, and the small
 * functions above it work out whether the blender needs the colour in memory. createMultisampling
 * stands apart: it fills in the sample positions for the counts in its table.
 */
#include "renderer/draw/raster_pipeline.h"

#include "renderer/record/workload.h"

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

// The blender mixes P × A + M × B. One of its sources is the colour in memory, one of its factors is zero.
static u32 selector(const OtherMode& mode, int first) { return mode.low >> first & 3; }
static bool isMemory(const OtherMode& mode, int source) { return selector(mode, source) == 1; }
static bool isZero(const OtherMode& mode, int factor) { return selector(mode, factor) == 3; }

// Memory whose factor is zero adds nothing to the mix, so it doesn't count as read.
static bool readsMemory(const OtherMode& mode, int p, int a, int m, int b)
{
    return (isMemory(mode, p) && !isZero(mode, a)) || (isMemory(mode, m) && !isZero(mode, b));
}

static bool blends(const OtherMode& mode)
{
    const bool isForced = mode.forcesBlend();
    // The second cycle's selectors lie two bits below the first's. In two-cycle mode either cycle
    // can call for blending, so when the second doesn't, the first is still checked below.
    if (mode.cycle() == Cycle::Two && (isForced ? readsMemory(mode, 28, 24, 20, 16) : isMemory(mode, 28))) return true;
    if (mode.cycle() == Cycle::Fill) return false;
    if (mode.cycle() == Cycle::One && !isForced) return isMemory(mode, 30);
    return readsMemory(mode, 30, 26, 22, 18);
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

    const OtherMode mode{params.omL, params.omH};
    if (mode.cycle() != Cycle::Copy) {
        const bool compares = mode.comparesDepth() && !mode.isDecal();
        desc.cull = params.flags & renderCulling ? rhi::Cull::Front : rhi::Cull::None;
        desc.depthWrite = mode.updatesDepth() && !mode.isDecal();
        // Depth that is written without a comparison still needs the test on, as GPUs write none
        // otherwise; Compare::Always then lets each pixel pass.
        desc.depthTest = compares || desc.depthWrite;
        desc.depthCompare = compares ? rhi::Compare::Less : rhi::Compare::Always;
        if (blends(mode)) {
            desc.blend.on = true;
            // The factor is the pixel shader's second output, so the result is first × second +
            // memory × (1 - second), channel by channel.
            desc.blend.srcColor = rhi::Blend::Src1Color;
            desc.blend.dstColor = rhi::Blend::InvSrc1Color;
        }
    }
    // This also applies to Copy, and it turns blending on even where the colours don't mix.
    if (mode.low >> 8 & 1) {  // coverage adds up in the target's alpha
        desc.blend.on = true;
        desc.blend.dstAlpha = rhi::Blend::One;
    }
    return desc;
}

}
