/*
 * Makes the samplers and the fixed pipelines of a ShaderLibrary. setup lists the pipelines in
 * tables whose rows refer to the members they fill, and the two create functions walk such a
 * table, store each new pipeline through its row and stop at the first failure.
 * setupMultisamplingPipelines does the same for the passes that depend on the number of samples;
 * setup runs it last, and it can be called alone when that number changes.
 */
#include "renderer/draw/pipelines/shader_library.h"

#include "renderer/shaders/compiled.h"

#include <algorithm>

namespace Vantor {

using rhi::Address;

// The border sampler comes first, from the descriptor as it starts out; the loop then reuses the
// descriptor with other address modes. A failed sampler doesn't end the loop, but the check at the
// end reports it.
bool SamplerSet::create(rhi::RenderDevice& device, rhi::Filter filter)
{
    constexpr Address modes[] = {Address::Wrap, Address::Mirror, Address::Clamp};
    const bool isAnisotropic = filter == rhi::Filter::Linear && device.capabilities().habits.filtersAnisotropically;
    rhi::SamplerDesc desc{filter, Address::Border, Address::Border, -0.25f, isAnisotropic ? 16.0f : 0.0f};
    samplers[9] = device.createSampler(desc);
    for (std::size_t i = 0; i < 9; ++i) {
        // The index counts in threes with u in front: i = 5 gives modes[1] in u and modes[2] in v,
        // so mirror and clamp.
        desc.u = modes[i / 3];
        desc.v = modes[i % 3];
        samplers[i] = device.createSampler(desc);
    }
    return std::ranges::all_of(samplers, [](const auto& sampler) { return bool(sampler); });
}

namespace {

struct ComputePass {
    ShaderLibrary::Pipeline& pipeline;
    rhi::Code shader;
    std::vector<rhi::DescriptorSetDesc> sets;
    std::size_t pushSize;
};

// Unlike a compute row, it has exactly one descriptor set. Its format also decides whether the
// pass writes colour or depth.
struct PixelPass {
    ShaderLibrary::Pipeline& pipeline;
    rhi::Code shader;
    rhi::DescriptorSetDesc set;
    std::size_t pushSize;
    rhi::Format format;  // of the target
};

}

// Pipelines made before a failure stay in their members, so after false the library may be partly
// filled.
static bool create(rhi::RenderDevice& device, std::span<const ComputePass> passes)
{
    for (const ComputePass& pass : passes) {
        const rhi::PushConstants push{u32(pass.pushSize), rhi::ComputeStage};
        pass.pipeline = device.createPipeline(rhi::ComputePipelineDesc{{pass.sets, push}, pass.shader});
        if (!pass.pipeline) return false;
    }
    return true;
}

// They fill their target with one triangle.
static bool create(rhi::RenderDevice& device, std::span<const PixelPass> passes, const rhi::Multisampling& target,
                   u32 sourceSamples = 1)
{
    for (const PixelPass& pass : passes) {
        rhi::GraphicsPipelineDesc desc{{{pass.set}, {u32(pass.pushSize), rhi::PixelStage}}, shaders::fullScreen, pass.shader};
        // Constant 0 tells the shader how many samples its source has, which is independent of the
        // target's own multisampling.
        desc.constants = {{0, sourceSamples}};
        desc.multisampling = target;
        const bool isDepth = pass.format == depthBufferFormat;
        (isDepth ? desc.depthFormat : desc.colorFormat) = pass.format;
        // Graphics APIs write no depth while the depth test is off, so a depth pass turns on both.
        desc.depthTest = desc.depthWrite = isDepth;
        pass.pipeline = device.createPipeline(desc);
        if (!pass.pipeline) return false;
    }
    return true;
}

bool ShaderLibrary::setup(rhi::RenderDevice& device, const rhi::Multisampling& multisampling)
{
    if (!linear.create(device, rhi::Filter::Linear) || !nearest.create(device, rhi::Filter::Nearest)) return false;

    const ComputePass computePasses[] = {
        {boxFilter, shaders::boxFilter, {boxFilterSet}, sizeof(BoxFilterCB)},
        {idle, shaders::idle, {}, 0},
        {fbUpload, shaders::fbUpload, {framebufferUploadSet, changesWriteSet}, sizeof(FbCommonCB)},
        {fbUploadCompare, shaders::fbUploadCompare, {framebufferUploadSet, changesWriteSet}, sizeof(FbCommonCB)},
        {fbReinterpret, shaders::fbReinterpret, {framebufferReinterpretSet}, sizeof(FbReinterpretCB)},
        {fbReadbackColor, shaders::fbReadbackColor, {framebufferReadbackSet, textureSet}, sizeof(FbCommonCB)},
        {fbReadbackDepth, shaders::fbReadbackDepth, {framebufferReadbackSet, textureSet}, sizeof(FbCommonCB)},
        {fbReadbackDepthMS, shaders::fbReadbackDepthMS, {framebufferReadbackSet, textureSet}, sizeof(FbCommonCB)},
        {rspModify, shaders::rspModify, {rspModifySet}, sizeof(RSPModifyCB)},
        {rspProcess, shaders::rspProcess, {rspProcessSet}, sizeof(RSPProcessCB)},
        {rspWorld, shaders::rspWorld, {rspWorldSet}, sizeof(RSPProcessCB)},
        {rspVertexTestZ, shaders::rspVertexTestZ, {vertexTestZSet, framebufferSet}, sizeof(RSPVertexTestZCB)},
        {rspVertexTestZMS, shaders::rspVertexTestZMS, {vertexTestZSet, framebufferSet}, sizeof(RSPVertexTestZCB)},
        {textureDecode, shaders::textureDecode, {textureDecodeSet}, sizeof(TextureDecodeCB)},
    };
    // Copies go to the game's colour format, which depends on HDR. The video interface draws to
    // the window and needs the format that the device presents.
    const rhi::Format color = colorBufferFormat(usesHDR), window = device.capabilities().presentFormat;
    const PixelPass pixelPasses[] = {
        {textureCopy, shaders::textureCopy, textureSet, sizeof(TextureCopyCB), color},
        {videoInterface, shaders::videoInterface, videoInterfaceSet, sizeof(VideoInterfaceCB), window},
        {videoInterfacePixelScaling, shaders::videoInterfacePixelScaling, videoInterfaceSet, sizeof(VideoInterfaceCB), window},
    };
    return create(device, computePasses) && create(device, pixelPasses, {}) &&
           setupMultisamplingPipelines(device, multisampling);
}

bool ShaderLibrary::setupMultisamplingPipelines(rhi::RenderDevice& device, const rhi::Multisampling& multisampling)
{
    const rhi::Format color = colorBufferFormat(usesHDR);
    const PixelPass changes[] = {
        {fbChangesDrawColor, shaders::fbChangesDrawColor, changesDrawSet, sizeof(FbChangesDrawCommonCB), color},
        {fbChangesDrawDepth, shaders::fbChangesDrawDepth, changesDrawSet, sizeof(FbChangesDrawCommonCB), depthBufferFormat},
    };
    const PixelPass copies[] = {
        {copyDepthToColor, shaders::copyDepthToColor, textureSet, sizeof(RenderTargetCopyCB), color},
        {copyColorToDepth, shaders::copyColorToDepth, textureSet, sizeof(RenderTargetCopyCB), depthBufferFormat},
    };
    if (!create(device, changes, multisampling) || !create(device, copies, {})) return false;
    // With one sample, the pipelines for several are left as they are, which means empty after a
    // first setup.
    if (multisampling.sampleCount == 1) return true;

    const PixelPass copiesOfSamples[] = {
        {copyDepthToColorMS, shaders::copyDepthToColorMS, textureSet, sizeof(RenderTargetCopyCB), color},
        {copyColorToDepthMS, shaders::copyColorToDepthMS, textureSet, sizeof(RenderTargetCopyCB), depthBufferFormat},
    };
    const PixelPass resolve[] = {{textureResolve, shaders::textureResolve, textureSet, sizeof(TextureCopyCB), color}};
    // Copies between targets with several samples need the count on both sides. The resolve gives
    // it for the source alone, as its target has the default multisampling.
    return create(device, copiesOfSamples, multisampling, multisampling.sampleCount) &&
           create(device, resolve, {}, multisampling.sampleCount);
}

}
