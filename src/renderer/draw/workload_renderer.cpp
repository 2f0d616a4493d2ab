/*
 * Draws a range of a workload's framebuffer pairs in one command list and waits until the GPU has
 * run it. draw first lets prepare find targets, make room and fill buffers, then records the
 * uploads and vertex passes, and then for each pair its start operations, its draw calls and its
 * end operations. The timestamps divide the list between these steps. Because draw waits before it
 * returns, buffers, sets and mapped parameters can be reused by the next call.
 */
#include "renderer/draw/workload_renderer.h"

namespace Vantor {

WorkloadRenderer::WorkloadRenderer(RenderResources& resources)
    : images(resources),
      resources(resources),
      library(resources.library),
      worker(resources.device),
      tileTextures(resources.device, library)
{}

// Makes what the copies need before record goes through the same operations. RamChanges need
// nothing here, and a tile copy whose source framebuffer is not found is skipped, as record does
// too.
void WorkloadRenderer::prepareOperations(const Workload& workload, u32 pair,
                                         const std::vector<FramebufferOperation>& operations, const DrawSettings& settings)
{
    for (const FramebufferOperation& operation : operations) {
        if (const auto* const reading = std::get_if<Reinterpretation>(&operation)) {
            copies.prepare(worker, *reading, library.usesHDR);
        } else if (const auto* const copy = std::get_if<TileCopy>(&operation)) {
            Framebuffer* const source = images.framebuffers.get(copy->source.address);
            if (!source) continue;
            const RenderTarget& drawn = images.findSampled(worker, workload, pair, *copy, *source, settings);
            copies.prepare(worker, *copy, drawn.resolutionScale, library.usesHDR);
        }
    }
}

void WorkloadRenderer::record(const FramebufferOperation& operation)
{
    if (const auto* const reading = std::get_if<Reinterpretation>(&operation)) {
        copies.record(worker, library, *reading, resources.textures.find(reading->paletteHash),
                      images.framebuffers.nextOperationId());
    } else if (const auto* const copy = std::get_if<TileCopy>(&operation)) {
        Framebuffer* const source = images.framebuffers.get(copy->source.address);
        if (source) copies.record(worker, library, *copy, images.colorsOf(worker, *source));
    } else {
        images.merge(worker, std::get<RamChanges>(operation));
    }
}

// Shaders that compare no depths still need something to be there.
bool WorkloadRenderer::prepareNoDepth()
{
    if (noDepth) return true;
    noDepth = worker.device.createTexture({.width = 4,
                                           .height = 4,
                                           .format = depthBufferFormat,
                                           .usage = rhi::DepthTarget,
                                           .multisampling = resources.multisampling});
    if (noDepth) worker.list->barrier(*noDepth, rhi::TextureLayout::DepthRead, rhi::Graphics);
    return noDepth != nullptr;
}

// The pointer leads into pairResources and holds until a call with a higher number resizes the
// vector, so drawPair fetches it anew for each pair. Null means the device could not create one of
// the three parts.
WorkloadRenderer::PairResources* WorkloadRenderer::preparePair(std::size_t number, const DrawnImages::Pair& pair)
{
    rhi::RenderDevice& device = worker.device;
    if (pairResources.size() <= number) pairResources.resize(number + 1);
    PairResources& found = pairResources[number];
    if (!found.isReady())
        found = {device.createBuffer({sizeof(FramebufferParams), rhi::Heap::Upload, rhi::Constant}),
                 device.createDescriptorSet(framebufferSet), device.createDescriptorSet(framebufferSet)};
    if (!found.isReady()) return nullptr;

    const PictureScale& picture = pair.picture;
    // Divides the scaled size back to unscaled units: a width of 640 at scale 2 gives 320.
    const FramebufferParams params{{float(pair.scaledWidth) / picture.scale[0], float(picture.height) / picture.scale[1]},
                                   picture.scale,
                                   picture.misalignment};
    std::memcpy(found.params->map(), &params, sizeof params);
    for (rhi::RenderDescriptorSet* const set : {found.writeSet.get(), found.readSet.get()})
        set->setBuffer(bindFramebufferParams, *found.params);
    // A depth target that is being written cannot be read by the same draw, so writeSet holds the
    // small noDepth texture and readSet the pair's real depth.
    found.writeSet->setTexture(bindBackgroundDepth, *noDepth, rhi::TextureLayout::DepthRead);
    found.readSet->setTexture(bindBackgroundDepth, *pair.depthTarget->texture(), rhi::TextureLayout::DepthRead);
    return &found;
}

void WorkloadRenderer::drawPair(const DrawSources& sources, u32 number, u32 callLimit)
{
    const FramebufferPair& pair = sources.workload.framebufferPairs[number];
    DrawnImages::Pair into = images.find(pair, sources.settings);
    // A pair without a depth target, or with an empty target, is left out; a missing colour target
    // alone is allowed.
    if (!into.depthTarget || into.depthTarget->isEmpty() || (into.colorTarget && into.colorTarget->isEmpty())) return;
    const PairResources* const shared = preparePair(number, into);
    if (!shared) return;

    images.load(worker, sources.workload, number, into);
    const DrawTargets targets{into.colorTarget, *into.depthTarget, into.picture, *shared->writeSet, *shared->readSet};
    // Covers the start operations and the load, and also the end operations of the pair before.
    timestamps.mark(GpuWork::FramebufferOperations);
    PairRecorder(*worker.list, sources, pair, targets).record(callLimit);
    timestamps.mark(GpuWork::Draws);
    images.noteDrawn(pair, into);
}

static std::vector<RenderIndices> findIndices(const Workload& workload)
{
    std::vector<RenderIndices> indices(workload.drawCallCount);
    // Calls land at their callIndex, not in the order of the loops, so each index must be below
    // drawCallCount.
    for (const FramebufferPair& pair : workload.framebufferPairs)
        for (const Projection& projection : pair.projections)
            for (const DrawCall& call : projection.drawCalls)
                indices[call.callIndex] = {call.callIndex, call.firstFaceIndex, call.firstTile, call.tileCount,
                                           call.highlightColor};
    return indices;
}

bool WorkloadRenderer::prepare(const Workload& workload, const MovingRecords& between, const DrawSettings& settings, u32 first,
                               u32 end)
{
    for (u32 i = first; i < end; ++i) images.forget(workload.framebufferPairs[i].ramUploads, workload.id);
    pictures.clear();
    // Runs over all pairs, not just first to end, so pictures[i] belongs to pair i even when only
    // a part is drawn.
    for (const FramebufferPair& pair : workload.framebufferPairs) {
        const DrawnImages::Pair into = images.find(pair, settings);
        pictures.push_back(into.picture);
        if (into.depthTarget) images.makeRoom(worker, into);
    }
    for (u32 i = first; i < end; ++i) {
        prepareOperations(workload, i, workload.framebufferPairs[i].startOperations, settings);
        prepareOperations(workload, i, workload.framebufferPairs[i].endOperations, settings);
    }
    // Comes after the operations, since it is handed the copies they prepared.
    tileTextures.prepare(worker, workload, resources.textures, copies);
    frame.viewUbershaders = settings.showsGeneralShader;
    frame.ditherNoiseStrength = workload.ditherNoiseStrength;
    // Records holds references, and the list from findIndices is a temporary that ends with this
    // call, so buffers must not keep it.
    return prepareNoDepth() &&
           buffers.prepare(worker.device, workload,
                           {frame, between, tileTextures.gpuTiles, findIndices(workload), tileTextures.tmemPool});
}

bool WorkloadRenderer::draw(const Workload& workload, const MovingRecords& between, const DrawSettings& settings)
{
    constexpr u64 most_idle_workloads = 128;
    if (!worker.list || worker.device.lost()) return false;
    // Clamps the range: with 5 pairs, endPair 3 and firstPair 4, both end and first become 3 and
    // no pair is drawn.
    const u32 end = u32(std::min<std::size_t>(workload.framebufferPairs.size(), settings.endPair));
    const u32 first = std::min(settings.firstPair, end);
    if (first == 0) images.beginWorkload(settings);
    resources.textures.waitForUploads();

    worker.list->begin();
    timestamps.begin(settings.measuresTime);
    const bool isReady = prepare(workload, between, settings, first, end);
    // Even when prepare fails the list has begun and may hold barriers, so it is still ended, run
    // and waited for below before false is returned.
    if (isReady) {
        timestamps.mark(GpuWork::Setup);
        buffers.recordUploads(*worker.list);
        timestamps.mark(GpuWork::Uploads);
        buffers.record(*worker.list, library, settings.prevFrameWeight, settings.frameWeight);
        timestamps.mark(GpuWork::Vertices);
        const DrawSources sources{library, resources.shaders, workload, settings, buffers, tileTextures};
        u32 callLimit = settings.callLimit;
        for (u32 i = first; i < end; ++i) {
            const FramebufferPair& pair = workload.framebufferPairs[i];
            for (const FramebufferOperation& operation : pair.startOperations) record(operation);
            drawPair(sources, i, callLimit);
            for (const FramebufferOperation& operation : pair.endOperations) record(operation);
            // A limit of 10 over pairs of 6 and 8 calls passes 10, then 4, then 0; the min keeps
            // the unsigned value from wrapping.
            callLimit -= std::min(callLimit, pair.drawCallCount);
        }
    }
    timestamps.mark(GpuWork::FramebufferOperations);
    worker.execute();
    worker.wait();
    gpuTimes = timestamps.resolve();
    if (gpuTimes) gpuProfile().addRendered(*gpuTimes, end - first, workload.drawCallCount);
    images.targets.destroyOlderThan(workload.id, most_idle_workloads);
    ++frame.frameCount;
    return isReady && !worker.device.lost();
}

}
