#include "renderer/present/picture_drawer.h"

namespace Vantor {

PictureDrawer::PictureDrawer(RenderResources& resources, const Shared<Configuration>& configuration,
                             const Shared<DisplaySize>& display, FrameWatcher* watcher)
    : resources(resources),
      configuration(configuration),
      display(display),
      watcher(watcher),
      frames(resources.library.usesHDR),
      worker(resources.device),
      renderer(resources)
{}

uint32_t PictureDrawer::begin(QueuedWorkload& queued, const Workload* previous)
{
    const Configuration choice = configuration.get();
    const DisplaySize size = display.get();
    settings = computeDrawSettings(choice.user, size, queued.shownSize, queued.pixelAspect);
    settings.postBlendNoise = choice.emulator.postBlendNoise;
    settings.postBlendNoiseNegative = choice.emulator.postBlendNoiseNegative;
    settings.generalShaderOnly = choice.ubershadersOnly;
    if (queued.workload.notes.fillsWindow && choice.user.aspectRatio == UserConfiguration::AspectRatio::Expand)
        settings.originStrength = 1;

    // Each frame needs a picture of its own until it is shown.
    constexpr uint32_t most_frames = 16;
    const uint32_t rate = computeDisplayRate(choice.user, size.refreshRate);
    // Also while the game's rate isn't known, so that the matcher knows how things move once it is.
    isSpread = rate > queued.gameRate && previous && queued.shownAddress && matcher.match(queued.workload, *previous);
    if (watcher) {
        const Matches& matches = matcher.lastMatches();
        watcher->noteWorkload(queued.workload, matches.workload == queued.workload.id ? &matches : nullptr);
    }
    return isSpread ? std::min(rate, most_frames * queued.gameRate) : 0;
}

void PictureDrawer::draw(const QueuedWorkload& queued, float weight)
{
    const Workload& workload = queued.workload;
    const MovingRecords& between = isSpread ? matcher.interpolate(workload, weight) : workload;
    const std::lock_guard lock(mutex);
    settings.frameWeight = weight;
    renderer.draw(workload, between, settings);
    if (watcher) watcher->noteDrawn({workload, weight, settings, renderer.pictures});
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
