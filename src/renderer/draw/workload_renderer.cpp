#include "renderer/draw/workload_renderer.h"

#include <cmath>

namespace Vantor {

using rhi::TextureLayout;

constexpr uint32_t largest_picture = 16384;

WorkloadRenderer::WorkloadRenderer(RenderResources& resources)
    : resources(resources),
      library(resources.library),
      worker(resources.device),
      tileTextures(resources.device, library),
      sharedDepth(0, RenderTarget::Depth, resources.multisampling, library.usesHDR)
{
    targets.multisampling = resources.multisampling;
    targets.usesHDR = library.usesHDR;
}

RenderTarget& WorkloadRenderer::targetOf(const Framebuffer& framebuffer, RenderTarget::Kind kind)
{
    return targets.get({framebuffer.addressStart, framebuffer.width, framebuffer.siz, kind});
}

WorkloadRenderer::PairImages WorkloadRenderer::findImages(const FramebufferPair& pair, const DrawSettings& settings)
{
    PairImages images;
    if (!pair.drawColorArea.hasArea()) return images;
    const uint32_t width = pair.colorImage.width;
    int32_t rows = pair.drawColorArea.bottom(1);
    if (!pair.viewportArea.isEmpty()) rows = std::max(rows, pair.viewportArea.bottom(1));
    const uint32_t height = uint32_t(std::clamp<int32_t>(rows, 1, largest_picture));

    // Tall pictures are several screens in one. They would take too much of the GPU.
    Float2 scale = settings.resolutionScale;
    uint32_t downsampleFactor = settings.downsampleFactor;
    const uint32_t tall = settings.screenHeight ? settings.screenHeight * 3 / 2 : 360;
    if (height >= tall && scale[1] >= 2) {
        scale = {std::max(scale[0] / 2, 1.0f), scale[1] / 2};
        downsampleFactor = std::max(downsampleFactor / 2, 1u);
    }
    const uint32_t limit = worker.device.capabilities().maxTextureSize;
    scale[0] = evenWidthScale(width, scale[0], limit);
    const ScaledSize size = computeScaledSize(width, height, scale, limit);
    images.picture = {width, scale, size.height, float(size.misalignment), settings.originStrength};
    images.scaledWidth = size.width;

    if (pair.readsDepth || pair.writesDepth || pair.clearsDepth) {
        const uint32_t address = pair.clearsDepth ? pair.colorImage.address : pair.depthImage;
        images.depth = &framebuffers.acquire(address, Bits16, width, height);
        images.depth->usedAsDepth = true;
    }
    images.depthTarget = images.depth ? &targetOf(*images.depth, RenderTarget::Depth) : &sharedDepth;
    if (!pair.clearsDepth) {
        images.color = &framebuffers.acquire(pair.colorImage.address, pair.colorImage.siz, width, height);
        images.colorTarget = &targetOf(*images.color, RenderTarget::Color);
    }
    for (RenderTarget* const target : {images.colorTarget, images.depthTarget}) {
        if (!target) continue;
        target->resolutionScale = scale;
        target->downsampleFactor = downsampleFactor;
        target->misalignment = size.misalignment;
    }
    return images;
}

// All targets have their size before anything is drawn, since they lose their content when they grow.
void WorkloadRenderer::prepareTargets(const FramebufferPair& pair, const DrawSettings& settings)
{
    const PairImages images = findImages(pair, settings);
    if (!images.depthTarget) return;
    uint32_t width = images.scaledWidth, height = images.picture.height;
    for (const RenderTarget* const target : {images.colorTarget, images.depthTarget}) {
        if (!target) continue;
        width = std::max(width, target->width());
        height = std::max(height, target->height());
    }
    for (const auto& [target, framebuffer] :
         {std::pair{images.colorTarget, images.color}, std::pair{images.depthTarget, images.depth}}) {
        if (!target || !target->resize(worker, width, height)) continue;
        target->clear(worker);
        if (framebuffer) framebuffer->ramRowsLoaded = 0;
    }
}

void WorkloadRenderer::prepareOperations(const std::vector<FramebufferOperation>& operations)
{
    for (const FramebufferOperation& operation : operations) {
        if (const auto* const reading = std::get_if<Reinterpretation>(&operation))
            copies.prepare(worker, *reading, library.usesHDR);
        const auto* const copy = std::get_if<TileCopy>(&operation);
        Framebuffer* const source = copy ? framebuffers.get(copy->source.address) : nullptr;
        if (!source) continue;
        RenderTarget& color = targetOf(*source, RenderTarget::Color);
        if (copy->source.fmt == Depth) {
            const RenderTarget& depth = targetOf(*source, RenderTarget::Depth);
            color.resolutionScale = depth.resolutionScale;
            if (color.resize(worker, depth.width(), depth.height())) color.clear(worker);
        }
        copies.prepare(worker, *copy, color.resolutionScale, library.usesHDR);
    }
}

void WorkloadRenderer::record(const FramebufferOperation& operation)
{
    if (const auto* const reading = std::get_if<Reinterpretation>(&operation)) {
        copies.record(worker, library, *reading, resources.textures.find(reading->paletteHash));
    } else if (const auto* const copy = std::get_if<TileCopy>(&operation)) {
        Framebuffer* const source = framebuffers.get(copy->source.address);
        if (!source) return;
        RenderTarget& color = targetOf(*source, RenderTarget::Color);
        if (source->lastWriteType == Framebuffer::WrittenAsDepth) convert(*source, color);
        copies.record(worker, library, *copy, color);
    } else {
        const auto& [address, id] = std::get<RamChanges>(operation);
        Framebuffer* const written = framebuffers.get(address);
        const WrittenPixels::Picture pixels = resources.writtenPixels.find(id);
        if (!written || !pixels.textures || written->lastWriteType == Framebuffer::Unwritten) return;
        const bool isDepth = written->lastWriteType == Framebuffer::WrittenAsDepth;
        targetOf(*written, isDepth ? RenderTarget::Depth : RenderTarget::Color)
            .copyFromRam(worker, library, *pixels.textures, pixels.width, pixels.height, 0);
    }
}

// What was last drawn as the other kind of picture.
void WorkloadRenderer::convert(Framebuffer& framebuffer, RenderTarget& target)
{
    const FixedRect& area = framebuffer.dirtyRect;
    RenderTarget& source =
        targetOf(framebuffer, target.kind == RenderTarget::Depth ? RenderTarget::Color : RenderTarget::Depth);
    target.copyFromTarget(worker, library, source, {area.left(0), area.top(0), area.right(1), area.bottom(1)});
    framebuffer.resetBounds();
}

// Rows that the target doesn't have yet come from the console's memory, as it was before the pair.
bool WorkloadRenderer::loadRows(const Workload& workload, uint32_t pair, Framebuffer& framebuffer, RenderTarget& target, u8 fmt)
{
    if (framebuffer.ramRowsLoaded >= framebuffer.height) return false;
    PixelRows rows{fmt, framebuffer.siz, framebuffer.width, std::exchange(framebuffer.ramRowsLoaded, framebuffer.height),
                   framebuffer.height};
    const std::span<const u8> memory = workload.ramCopies.find(pair, framebuffer.addressStart + u32(rows.offset()));
    rows.end = std::min(rows.end, rows.first + u32(memory.size()) / std::max(rows.rowBytes(), 1u));
    const uint32_t count = rows.end - rows.first;
    if (count == 0) return false;

    PooledTextures* const pixels =
        pool.getTextures(worker.device, target.kind == RenderTarget::Depth, rows.width, count, library.usesHDR);
    if (!pixels || !transfer.upload(worker, library, *pixels, rows, toConsoleOrder(memory), false)) return false;
    target.copyFromRam(worker, library, *pixels, rows.width, count, rows.first);
    return true;
}

bool WorkloadRenderer::load(const Workload& workload, uint32_t pair, Framebuffer& framebuffer, RenderTarget& target, u8 fmt,
                            bool isOverwritten)
{
    const bool isDepth = target.kind == RenderTarget::Depth;
    if (isOverwritten) {
        framebuffer.resetBounds();
        framebuffer.ramRowsLoaded = 0;
        target.clear(worker);
    } else if (framebuffer.isLastWriteDifferent(isDepth ? Framebuffer::WrittenAsDepth : Framebuffer::WrittenAsColor)) {
        convert(framebuffer, target);
    }
    return loadRows(workload, pair, framebuffer, target, fmt);
}

// Shaders that compare no depths still need something to be there.
WorkloadRenderer::PairResources* WorkloadRenderer::preparePair(std::size_t number, const PairImages& images)
{
    rhi::RenderDevice& device = worker.device;
    if (!noDepth) {
        noDepth = device.createTexture({.width = 4,
                                        .height = 4,
                                        .format = depthBufferFormat,
                                        .usage = rhi::DepthTarget,
                                        .multisampling = targets.multisampling});
        if (noDepth) worker.list->barrier(*noDepth, TextureLayout::DepthRead, rhi::Graphics);
    }
    while (pairResources.size() <= number)
        pairResources.push_back({device.createBuffer({sizeof(FramebufferParams), rhi::Heap::Upload, rhi::Constant}),
                                 device.createDescriptorSet(framebufferSet), device.createDescriptorSet(framebufferSet)});
    PairResources& resources = pairResources[number];
    if (!noDepth || !resources.params || !resources.writeSet || !resources.readSet) return nullptr;

    const PictureScale& picture = images.picture;
    const FramebufferParams params{{float(images.scaledWidth) / picture.scale[0], float(picture.height) / picture.scale[1]},
                                   picture.scale,
                                   picture.misalignment};
    std::memcpy(resources.params->map(), &params, sizeof params);
    for (rhi::RenderDescriptorSet* const set : {resources.writeSet.get(), resources.readSet.get()}) {
        const bool reads = set == resources.readSet.get();
        set->setBuffer(0, *resources.params);
        set->setTexture(2, reads ? *images.depthTarget->texture() : *noDepth, TextureLayout::DepthRead);
    }
    return &resources;
}

static void note_write(Framebuffer& framebuffer, Framebuffer::WriteType type, u8 fmt, const FixedRect& area,
                       const Float2& scale)
{
    if (!area.hasArea()) return;
    framebuffer.dirtyRect.include(area.scaled(scale[0], scale[1]));
    framebuffer.lastWriteType = type;
    framebuffer.lastWriteFmt = fmt;
}

void WorkloadRenderer::drawPair(const DrawSources& sources, uint32_t number, uint32_t callLimit)
{
    const FramebufferPair& pair = sources.workload.framebufferPairs[number];
    const PairImages images = findImages(pair, sources.settings);
    if (!images.depthTarget || images.depthTarget->isEmpty() || (images.colorTarget && images.colorTarget->isEmpty())) return;
    const PairResources* const resources = preparePair(number, images);
    if (!resources) return;

    if (images.color)
        load(sources.workload, number, *images.color, *images.colorTarget, pair.colorImage.fmt, pair.colorOverwritten);
    bool changesDepth = pair.writesDepth || pair.clearsDepth;
    if (images.depth) {
        changesDepth |= images.depth->lastWriteType == Framebuffer::WrittenAsColor;
        changesDepth |= load(sources.workload, number, *images.depth, *images.depthTarget, Depth,
                             pair.clearsDepth ? pair.colorOverwritten : pair.depthOverwritten);
    }

    const DrawTargets into{images.colorTarget, *images.depthTarget, images.picture, *resources->writeSet, *resources->readSet};
    PairRecorder(*worker.list, sources, pair, into).record(callLimit);

    const Float2& scale = images.picture.scale;
    if (images.colorTarget) {
        images.colorTarget->markDirty();
        note_write(*images.color, Framebuffer::WrittenAsColor, pair.colorImage.fmt, pair.drawColorArea, scale);
    }
    images.depthTarget->markDirty();
    if (images.depth && changesDepth)
        note_write(*images.depth, Framebuffer::WrittenAsDepth, Depth,
                   pair.clearsDepth ? pair.drawColorArea : pair.drawDepthArea, scale);
}

static std::vector<RenderIndices> find_indices(const Workload& workload)
{
    std::vector<RenderIndices> indices(workload.drawCallCount);
    for (const FramebufferPair& pair : workload.framebufferPairs)
        for (const Projection& projection : pair.projections)
            for (const DrawCall& call : projection.drawCalls)
                indices[call.callIndex] = {call.callIndex, call.firstFaceIndex, call.firstTile, call.tileCount,
                                           call.highlightColor};
    return indices;
}

bool WorkloadRenderer::prepare(const Workload& workload, const DrawSettings& settings, std::span<const FramebufferPair> pairs)
{
    for (const FramebufferPair& pair : pairs) {
        framebuffers.discardFramebuffers(pair.ramUploads);
        targets.destroyUnused(pair.ramUploads, workload.id);
    }
    for (const FramebufferPair& pair : workload.framebufferPairs) prepareTargets(pair, settings);
    for (const FramebufferPair& pair : pairs) {
        prepareOperations(pair.startOperations);
        prepareOperations(pair.endOperations);
    }
    tileTextures.prepare(worker, workload, resources.textures, copies);
    frame.viewUbershaders = settings.showsGeneralShader;
    frame.ditherNoiseStrength = workload.ditherNoiseStrength;
    return buffers.prepare(worker.device, library, workload,
                           {frame, tileTextures.gpuTiles, find_indices(workload), tileTextures.tmemPool});
}

bool WorkloadRenderer::draw(const Workload& workload, const DrawSettings& settings)
{
    constexpr uint64_t most_idle_workloads = 128;
    const uint32_t end = uint32_t(std::min<std::size_t>(workload.framebufferPairs.size(), settings.endPair));
    const uint32_t first = std::min(settings.firstPair, end);
    if (first == 0) framebuffers.resetFrame();
    pool.resetUsage();
    resources.textures.upload();

    worker.list->begin();
    const bool isReady = prepare(workload, settings, {workload.framebufferPairs.begin() + first, end - first});
    if (isReady) {
        buffers.record(*worker.list, library, settings.frameWeight);
        const DrawSources sources{library, resources.shaders, workload, settings, buffers, tileTextures};
        uint32_t callLimit = settings.callLimit;
        for (uint32_t i = first; i < end; ++i) {
            const FramebufferPair& pair = workload.framebufferPairs[i];
            for (const FramebufferOperation& operation : pair.startOperations) record(operation);
            drawPair(sources, i, callLimit);
            for (const FramebufferOperation& operation : pair.endOperations) record(operation);
            callLimit -= std::min(callLimit, pair.drawCallCount);
        }
    }
    worker.execute();
    worker.wait();
    targets.destroyOlderThan(workload.id, most_idle_workloads);
    ++frame.frameCount;
    return isReady && !worker.device.lost();
}

}
