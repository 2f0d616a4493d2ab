/*
 * Translates the console's render state into the GPU's fixed settings for depth, culling, blending
 * and samples. The pipeline description is built from the mode words, and blending is turned on
 * when the old picture can show through, which is judged from the blender's cycles. Nothing is
 * kept between calls.
 */
#include "renderer/draw/pipelines/raster_pipeline.h"

#include "renderer/record/workload.h"

#include <algorithm>

namespace Vantor {

rhi::Multisampling createMultisampling(u32 sampleCount, bool samplePositions)
{
    struct Positions {
        u32 sampleCount;
        s8 places[8][2];
    };
    constexpr Positions known[] = {
        {2, {{4, 4}, {-4, -4}}},
        {4, {{-2, -6}, {6, -2}, {-6, 2}, {2, 6}}},
        {8, {{1, -3}, {-1, 3}, {5, 1}, {-3, -5}, {-5, 5}, {-7, -1}, {3, 7}, {7, -7}}},
    };
    // Without control over the positions the requested count is dropped, and the caller gets the
    // default description.
    if (!samplePositions || sampleCount < 2) return {};
    rhi::Multisampling result{sampleCount, {}, true};
    for (const Positions& positions : known)
        if (positions.sampleCount == sampleCount)
            for (std::size_t i = 0; i < sampleCount; ++i) std::ranges::copy(positions.places[i], result.positions[i]);
    return result;
}

static bool showsMemory(const BlenderCycle& cycle)
{
    // Memory counts on either side of the blend, but not where its weight is zero.
    return (cycle.color == BlenderCycle::Memory && cycle.weight != BlenderCycle::Zero) ||
           (cycle.otherColor == BlenderCycle::Memory && cycle.otherWeight != BlenderCycle::Zero);
}

// Unless blending is forced, the last cycle only passes its first colour on.
static bool blends(const OtherMode& mode)
{
    if (mode.cycle() == Cycle::Fill) return false;
    const bool hasTwoCycles = mode.cycle() == Cycle::Two;
    const BlenderCycle last = mode.blender(hasTwoCycles);
    // The first of two cycles counts whether or not blending is forced. An unforced last cycle
    // with memory only as its second colour doesn't blend.
    return (hasTwoCycles && showsMemory(mode.blender(0))) ||
           (mode.forcesBlend() ? showsMemory(last) : last.color == BlenderCycle::Memory);
}

rhi::GraphicsPipelineDesc createRasterPipelineDesc(const RenderParams& params, bool hasOneSource)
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
    // Copy keeps the description's defaults for culling, depth and colour blending. Only coverage,
    // further down, still applies.
    if (mode.cycle() != Cycle::Copy) {
        const bool compares = mode.comparesDepth() && !mode.isDecal();
        desc.cull = params.flags & renderCulling ? rhi::Cull::Front : rhi::Cull::None;
        desc.depthWrite = mode.updatesDepth() && !mode.isDecal();
        // GPUs write depth only while the test is on. A mode that updates without comparing
        // therefore tests with Always, so every pixel passes.
        desc.depthTest = compares || desc.depthWrite;
        desc.depthCompare = compares ? rhi::Compare::Less : rhi::Compare::Always;
        if (blends(mode)) {
            desc.blend.on = true;
            // With two sources the shader's second output weighs each colour channel by itself.
            // With one, its colour arrives already weighted and alpha is the share taken from the
            // picture.
            desc.blend.srcColor = hasOneSource ? rhi::Blend::One : rhi::Blend::Src1Color;
            desc.blend.dstColor = hasOneSource ? rhi::Blend::InvSrcAlpha : rhi::Blend::InvSrc1Color;
            if (hasOneSource) desc.blend.dstAlpha = rhi::Blend::InvSrcAlpha;
        }
        if (hasOneSource && mode.accumulatesCoverage()) desc.blend.srcAlpha = rhi::Blend::Zero;
    }
    if (mode.accumulatesCoverage()) {  // in the target's alpha
        // This must follow the blending above, as it replaces the alpha factor set there for one
        // source.
        desc.blend.on = true;
        desc.blend.dstAlpha = rhi::Blend::One;
    }
    return desc;
}

}
