#include "renderer/present/pictures/picture_drawer.h"

#include <numeric>

namespace Vantor {

PictureDrawer::PictureDrawer(RenderResources& resources, const Shared<Configuration>& configuration,
                             const Shared<DisplaySize>& display, FrameWatcher* watcher, FrameTimings* timings)
    : resources(resources),
      configuration(configuration),
      display(display),
      watcher(watcher),
      frames(resources.library.usesHDR),
      worker(resources.device),
      timings(timings),
      renderer(resources)
{}

u32 PictureDrawer::begin(QueuedWorkload& queued, const Workload* previous)
{
    const Configuration choice = configuration.get();
    const DisplaySize size = display.get();
    settings = computeDrawSettings(choice.user, size, queued.shownSize, queued.pixelAspect, queued.workload.notes.fillsWindow);
    settings.postBlendNoise = choice.emulator.postBlendNoise;
    settings.postBlendNoiseNegative = choice.emulator.postBlendNoiseNegative;
    settings.generalShaderOnly = choice.ubershadersOnly;
    settings.showsGeneralShader = choice.ubershadersVisible;
    settings.endPair = queued.view.endPair;
    settings.callLimit = queued.view.callLimit;
    settings.measuresTime = timings && timings->isOn();

    if (queued.isRepeated) return 0;  // and the matcher still knows how it moves

    // Each frame needs a picture of its own until it is shown.
    constexpr u32 most_frames = 16;
    const u32 rate = computeDisplayRate(choice.user, size.refreshRate, choice.presentRateCap);
    // Also while the game's rate isn't known, so that the matcher knows how things move once it is, and for who studies frames.
    const bool isMatched = rate > queued.gameRate || watcher || choice.user.developerMode;
    const TimedSection section(timings, FrameTime::Matching);
    isSpread = isMatched && previous && queued.shownAddress && matcher.match(queued.workload, *previous);
    if (watcher) {
        const Matches& matches = matcher.lastMatches();
        watcher->noteWorkload(queued.workload, matches.workload == queued.workload.id ? &matches : nullptr);
    }
    return isSpread ? std::min(rate, most_frames * queued.gameRate) : 0;
}

const MovingRecords& PictureDrawer::moveCameras(const Workload& workload, const MovingRecords& between, const Matrix& movement)
{
    seen = between;
    for (const FramebufferPair& pair : workload.framebufferPairs)
        for (const Projection& projection : pair.projections)
            if (const u32 i = projection.transformsIndex; projection.type == Projection::Perspective)
                seen.viewProjTransforms[i] = workload.viewTransforms[i] * movement * workload.projTransforms[i];
    return seen;
}

void PictureDrawer::draw(const QueuedWorkload& queued, float weight)
{
    const TimedSection section(timings, FrameTime::RendererCpu);
    const Workload& workload = queued.workload;
    const bool findsWorld = watcher && watcher->wantsWorldVertices() && matcher.lastMatches().workload == workload.id;
    const auto prevWeight = findsWorld ? std::optional(settings.prevFrameWeight) : std::nullopt;
    const MovingRecords& moved = isSpread || findsWorld ? matcher.interpolate(workload, weight, prevWeight) : workload;
    const MovingRecords& between = queued.view.movement ? moveCameras(workload, moved, *queued.view.movement) : moved;
    const std::lock_guard lock(mutex);
    settings.frameWeight = weight;
    const bool isDrawn = renderer.draw(workload, between, settings);
    if (watcher && !queued.isRepeated)
        watcher->noteDrawn({workload, weight, settings, renderer.pictures, isDrawn ? renderer.worldVertices() : nullptr});
    settings.prevFrameWeight = weight;
    if (const auto& times = renderer.gpuTimes; times && timings)
        timings->push(FrameTime::RendererGpu, std::accumulate(times->begin(), times->end(), 0.0));
}

std::shared_ptr<RenderTarget> PictureDrawer::keep(u32 address)
{
    const std::lock_guard lock(mutex);
    Framebuffer* const framebuffer = renderer.images.framebuffers.get(address);
    if (!framebuffer) return nullptr;
    std::shared_ptr<RenderTarget> frame;
    {
        const RenderWorkerScope scope(worker);
        timestamps.begin();
        RenderTarget& drawn = renderer.images.colorsOf(worker, *framebuffer);
        frame = frames.take(worker, drawn.width(), drawn.height());
        frame->copyTarget(worker, resources.library, drawn);
        timestamps.mark(GpuWork::Resolves);
    }
    if (const auto times = timestamps.resolve()) gpuProfile().addToLastRendered(*times);
    return frame->isEmpty() ? nullptr : frame;
}

void PictureDrawer::merge(const OverwrittenPicture& picture)
{
    const std::lock_guard lock(mutex);
    const RenderWorkerScope scope(worker);
    renderer.images.merge(worker, picture);
}

}
