// Pipelines for what the game draws. A general shader draws every state of the console at once, but slowly. In the background each
// state that the game uses gets a shader of its own.
//
// A driver that draws with the processor takes half a second before the general shader draws for the first time, and a tenth of
// that for any other. There, each state's own is made at once.
#pragma once

#include "renderer/draw/pipelines/raster_shader.h"
#include "renderer/draw/pipelines/shader_library.h"

#include <condition_variable>
#include <deque>
#include <future>
#include <map>
#include <thread>

namespace Vantor {

// Threads may share it. Other render targets need another cache. The device outlives it.
class RasterShaderCache {
public:
    using Pipeline = std::unique_ptr<rhi::RenderPipeline>;

    RasterShaderCache(rhi::RenderDevice& device, const ShaderLibrary& library, const rhi::Multisampling& multisampling,
                      bool makesAtOnce = false);
    ~RasterShaderCache();

    // The best pipeline that there is for a draw call in any cycle. A state that is new will have its own shader soon.
    // Null only when the GPU can't make pipelines.
    const rhi::RenderPipeline* find(const RenderParams& state);
    const rhi::RenderPipeline* findGeneral(const RenderParams& state) const;

    // Makes the shader for one state while the caller waits.
    Pipeline create(const RenderParams& state) const;
    u32 shaderCount() const;  // that are ready

    // The pipeline for a state, with the general shader.
    rhi::GraphicsPipelineDesc describe(const RenderParams& state) const;

    // For a second and a third pass over what the console draws with noise: they add it and subtract it, or one subtracts all.
    Pipeline ditherNoiseAdd, ditherNoiseSubtract, ditherNoiseSubtractOnly;

private:
    struct ByBytes {
        bool operator()(const RenderParams& a, const RenderParams& b) const { return std::memcmp(&a, &b, sizeof a) < 0; }
    };

    Pipeline createGeneral(u32 number) const;
    Pipeline createDitherNoise(u32 pass, rhi::BlendOp operation) const;
    void work();

    rhi::RenderDevice& device;
    const rhi::LayoutDesc layout;
    const rhi::Multisampling multisampling;
    const bool usesHDR, makesAtOnce;
    const RasterForm form;
    const RasterShaderSources spirvSources;
    std::array<std::shared_future<Pipeline>, 8> general;

    mutable std::mutex mutex;
    std::condition_variable changed;
    std::map<RenderParams, Pipeline, ByBytes> shaders;  // null while it is being made, or when it can't be
    std::deque<RenderParams> waiting;
    u32 finished = 0;
    bool stopping = false;
    std::vector<std::thread> workers;
};

}
