#include "renderer/present/picture_drawer.h"

#include <unordered_set>

namespace Vantor {

PictureDrawer::PictureDrawer(RenderResources& resources, const Shared<Configuration>& configuration,
                             const Shared<DisplaySize>& display, FrameMatcher* matcher)
    : resources(resources),
      configuration(configuration),
      display(display),
      matcher(matcher),
      worker(resources.device),
      renderer(resources)
{}

// The last picture of the workload that was on the screen before.
RenderTargetKey PictureDrawer::findShown(const Workload& workload)
{
    const std::lock_guard lock(mutex);
    std::unordered_set<u32> seen;
    for (std::size_t i = workload.framebufferPairs.size(); i-- > 0;) {
        const FramebufferPair& pair = workload.framebufferPairs[i];
        const Image& image = pair.colorImage;
        if (!pair.drawColorArea.hasArea() || !seen.insert(image.address).second || !pair.lacksBlendColorFill()) continue;
        const Framebuffer* const framebuffer = renderer.images.framebuffers.get(image.address);
        if (framebuffer && framebuffer->selectedForPresent) return {image.address, image.width, image.siz, RenderTarget::Color};
    }
    return {};
}

uint32_t PictureDrawer::begin(const QueuedWorkload& queued)
{
    const Configuration choice = configuration.get();
    const DisplaySize size = display.get();
    const DrawSettings next = computeDrawSettings(choice.user, size, queued.shownSize, queued.pixelAspect);
    isOutdated |= next.resolutionScale != settings.resolutionScale || next.downsampleFactor != settings.downsampleFactor;
    settings = next;
    settings.postBlendNoise = choice.emulator.postBlendNoise;
    settings.postBlendNoiseNegative = choice.emulator.postBlendNoiseNegative;
    settings.generalShaderOnly = choice.ubershadersOnly;
    if (queued.fillsWindow && choice.user.aspectRatio == UserConfiguration::AspectRatio::Expand) settings.originStrength = 1;

    const uint32_t rate = computeDisplayRate(choice.user, size.refreshRate);
    shown = matcher && rate ? findShown(queued.workload) : RenderTargetKey{};
    isSpread = !shown.isEmpty() && matcher->match(queued.workload);
    return isSpread ? rate : 0;
}

std::shared_ptr<RenderTarget> PictureDrawer::draw(const QueuedWorkload& queued, float weight, bool isFirst)
{
    const std::lock_guard lock(mutex);
    if (std::exchange(isOutdated, false)) {
        renderer.images.targets.destroyAll();
        renderer.images.framebuffers = {};
    }
    settings.frameWeight = weight;
    // What has several samples can't be shown as it is.
    const bool needsCopy = resources.multisampling.sampleCount > 1;
    if (!isSpread || (isFirst && !needsCopy)) {
        renderer.draw(queued.workload, settings);
        return nullptr;
    }

    const auto frame = std::make_shared<RenderTarget>(0, RenderTarget::Color, rhi::Multisampling{}, resources.library.usesHDR);
    if (!needsCopy) renderer.images.targets.setOverride(shown, *frame);
    renderer.draw(queued.workload, settings);
    renderer.images.targets.removeOverride(shown);
    if (needsCopy) {
        RenderTarget& drawn = renderer.images.targets.get(shown);
        const RenderWorkerScope scope(worker);
        frame->resize(worker, drawn.width(), drawn.height());
        frame->copyTarget(worker, resources.library, drawn);
    }
    return frame;
}

void PictureDrawer::merge(const OverwrittenPicture& picture)
{
    const std::lock_guard lock(mutex);
    const RenderWorkerScope scope(worker);
    renderer.images.merge(worker, picture);
}

}
