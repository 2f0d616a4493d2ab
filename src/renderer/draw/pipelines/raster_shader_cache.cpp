/*
 * Makes and keeps the pipelines for the render states that a game uses. A lookup returns the
 * state's own pipeline if it is ready; otherwise it queues a new state for the worker threads and
 * falls back on one of eight general pipelines. With makesAtOnce there are no workers, and the
 * lookup makes the pipeline itself. The mutex guards the map, the queue, the counter and the stop
 * flag, and workers let go of it while they build.
 */
#include "renderer/draw/pipelines/raster_shader_cache.h"

#include "base/threads.h"
#include "renderer/draw/pipelines/raster_pipeline.h"
#include "renderer/shaders/compiled.h"

namespace Vantor {

constexpr u32 compares_depth = 1 << 4, updates_depth = 1 << 5, accumulates_coverage = 1 << 8;

RasterShaderCache::RasterShaderCache(rhi::RenderDevice& device, const ShaderLibrary& library,
                                     const rhi::Multisampling& multisampling, bool makesAtOnce)
    : device(device),
      layout{{commonSet, tileTextureSet, tmemPoolSet, framebufferSet},
             {sizeof(RasterParams), rhi::VertexStage | rhi::PixelStage}},
      multisampling(multisampling),
      usesHDR(library.usesHDR),
      makesAtOnce(makesAtOnce),
      form{multisampling.sampleCount > 1, !device.capabilities().dualSourceBlending},
      spirvSources(form)
{
    // Deferred ones are made only when findGeneral first asks for them. The others start now on
    // threads of their own, and a caller that comes too early waits.
    for (u32 i = 0; i < general.size(); ++i)
        general[i] =
            std::async(makesAtOnce ? std::launch::deferred : std::launch::async, [this, i] { return createGeneral(i); });
    ditherNoiseAdd = createDitherNoise(0, rhi::BlendOp::Add);
    ditherNoiseSubtract = createDitherNoise(1, rhi::BlendOp::ReverseSubtract);
    ditherNoiseSubtractOnly = createDitherNoise(2, rhi::BlendOp::ReverseSubtract);
    // Half of the hardware's threads, so 16 give 8 workers. The count may be reported as 0, hence
    // at least one.
    const unsigned count = makesAtOnce ? 0 : std::max(1u, std::thread::hardware_concurrency() / 2);
    for (unsigned i = 0; i < count; ++i) workers.emplace_back([this] { work(); });
}

RasterShaderCache::~RasterShaderCache()
{
    {
        // Under the lock, a worker can't miss the change between checking the flag and going to
        // sleep.
        const std::lock_guard lock(mutex);
        stopping = true;
    }
    changed.notify_all();
    // A worker finishes the pipeline it is making, but states still in the queue are dropped.
    for (std::thread& worker : workers) worker.join();
}

rhi::GraphicsPipelineDesc RasterShaderCache::describe(const RenderParams& state) const
{
    rhi::GraphicsPipelineDesc desc = createRasterPipelineDesc(state, form.hasOneSource);
    desc.layout = layout;
    desc.vertex = shaders::rasterVertex;
    desc.pixel = findGeneralPixelShader(form);
    desc.multisampling = multisampling;
    return desc;
}

// Its pipelines differ only in what shaders can't do themselves. They all can blend.
RasterShaderCache::Pipeline RasterShaderCache::createGeneral(u32 number) const
{
    // With these bits the description has blending on, so a general pipeline also serves states
    // that mix with the picture.
    constexpr u32 mixes_with_memory = 1 << 14 | 1 << 22;
    RenderParams state{0, 0, mixes_with_memory, 0, renderNoNearClipping | (usesHDR ? renderHighPrecisionColor : 0)};
    if (number & 1) state.omL |= compares_depth;
    if (number & 2) state.omL |= updates_depth;
    if (number & 4) state.omL |= accumulates_coverage;
    return device.createPipeline(describe(state));
}

const rhi::RenderPipeline* RasterShaderCache::findGeneral(const RenderParams& state) const
{
    const rhi::GraphicsPipelineDesc needed = createRasterPipelineDesc(state);
    const bool compares = needed.depthCompare == rhi::Compare::Less, accumulates = state.omL & accumulates_coverage;
    // The sum mirrors the bits in createGeneral: comparing and writing without coverage is 1 + 2 +
    // 0, so number 3. Decals neither compare nor write here, whatever their mode bits say.
    return general[compares + 2u * needed.depthWrite + 4u * accumulates].get().get();
}

RasterShaderCache::Pipeline RasterShaderCache::createDitherNoise(u32 pass, rhi::BlendOp operation) const
{
    rhi::GraphicsPipelineDesc desc = describe({0, 0, 0, 0, renderNoNearClipping | (usesHDR ? renderHighPrecisionColor : 0)});
    desc.pixel = shaders::ditherNoise;
    desc.constants = {{0, pass}};
    // The noise is added to the picture or, with ReverseSubtract, taken from it. The alpha factors
    // zero and one leave the picture's alpha as it was.
    desc.blend = {true, rhi::Blend::One, rhi::Blend::One, operation, rhi::Blend::Zero, rhi::Blend::One, rhi::BlendOp::Add};
    return device.createPipeline(desc);
}

const rhi::RenderPipeline* RasterShaderCache::find(const RenderParams& state)
{
    {
        const std::lock_guard lock(mutex);
        // The entry is made at once, even while null, so each state is queued only once. One that
        // failed stays null and is drawn with the general shader from then on.
        const auto [shader, isNew] = shaders.try_emplace(state);
        if (isNew && makesAtOnce) {
            shader->second = create(state);
            finished += shader->second != nullptr;
        }
        // The pointer stays good after the lock is gone, because map entries don't move and none
        // is removed or replaced once it holds a pipeline.
        if (shader->second) return shader->second.get();
        if (isNew) {
            waiting.push_back(state);
            changed.notify_one();
        }
    }
    return findGeneral(state);
}

RasterShaderCache::Pipeline RasterShaderCache::create(const RenderParams& state) const
{
    // Each thread has its own modules, so several can specialize at the same time. The description
    // refers to them until the pipeline is made.
    thread_local RasterModules modules;
    if (!spirvSources.specialize(state, modules)) return nullptr;
    rhi::GraphicsPipelineDesc desc = describe(state);
    desc.vertex = modules.vertex;
    desc.pixel = modules.pixel;
    return device.createPipeline(desc);
}

u32 RasterShaderCache::shaderCount() const
{
    const std::lock_guard lock(mutex);
    return finished;
}

void RasterShaderCache::work()
{
    base::name_thread("Vantor Shader");
    base::lower_priority(base::Priority::Idle);
    for (std::unique_lock lock(mutex);;) {
        changed.wait(lock, [this] { return stopping || !waiting.empty(); });
        if (stopping) return;
        const RenderParams state = waiting.front();
        waiting.pop_front();
        // Making a pipeline is slow, and find must not wait for it.
        lock.unlock();
        Pipeline pipeline = create(state);
        lock.lock();
        // Failures aren't counted, so shaderCount tells only of pipelines that exist.
        finished += pipeline != nullptr;
        shaders[state] = std::move(pipeline);
    }
}

}
