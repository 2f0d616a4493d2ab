// The pipelines that don't depend on what the game draws.
#pragma once

#include "renderer/draw/pipelines/descriptor_sets.h"
#include "renderer/shaders/parts/records.h"
#include "rhi/device.h"

namespace Vantor {

constexpr rhi::Format depthBufferFormat = rhi::Format::D32_FLOAT;
constexpr rhi::Format colorBufferFormat(bool usesHDR)
{
    return usesHDR ? rhi::Format::R16G16B16A16_UNORM : rhi::Format::R8G8B8A8_UNORM;
}

// A sampler for each way to address texels beyond the edges.
struct SamplerSet {
    // Wrap, mirror and clamp in u, each with wrap, mirror and clamp in v; then the black border.
    std::array<std::unique_ptr<rhi::RenderSampler>, 10> samplers;

    [[nodiscard]] bool create(rhi::RenderDevice& device, rhi::Filter filter);
    const rhi::RenderSampler& border() const { return *samplers[9]; }
};

class ShaderLibrary {
public:
    using Pipeline = std::unique_ptr<rhi::RenderPipeline>;

    explicit ShaderLibrary(bool usesHDR, bool usesHardwareResolve = true)
        : usesHDR(usesHDR), usesHardwareResolve(usesHardwareResolve)
    {}

    // Makes everything. False when the GPU can't.
    [[nodiscard]] bool setup(rhi::RenderDevice& device, const rhi::Multisampling& multisampling);

    // The part of it that depends on the number of samples.
    [[nodiscard]] bool setupMultisamplingPipelines(rhi::RenderDevice& device, const rhi::Multisampling& multisampling);

    const bool usesHDR;
    const bool usesHardwareResolve;
    SamplerSet linear, nearest;

    Pipeline boxFilter, fbUpload, fbUploadCompare, fbReinterpret, fbReadbackColor, fbReadbackDepth, fbReadbackDepthMS;
    Pipeline idle, rspModify, rspProcess, rspWorld, rspVertexTestZ, rspVertexTestZMS, textureDecode;
    Pipeline textureCopy, videoInterface, videoInterfacePixelScaling;

    // These draw into render targets, or read those that have several samples.
    Pipeline fbChangesDrawColor, fbChangesDrawDepth, copyDepthToColor, copyColorToDepth;
    Pipeline copyDepthToColorMS, copyColorToDepthMS, textureResolve;  // only with several samples
};

}
