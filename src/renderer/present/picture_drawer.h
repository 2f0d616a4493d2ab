// Draws the game's pictures on one thread, for another that shows them.
#pragma once

#include "renderer/draw/workload_renderer.h"
#include "renderer/present/configuration.h"
#include "renderer/present/picture_settings.h"
#include "renderer/present/shared.h"
#include "renderer/present/workload_queue.h"

namespace Vantor {

// Finds what moves from each workload to the next, so that frames between them can be drawn.
class FrameMatcher {
public:
    virtual ~FrameMatcher() = default;
    virtual bool match(const Workload& workload) = 0;  // false when there is nothing to draw between it and the one before
};

class PictureDrawer final : public FrameDrawer {
    RenderResources& resources;
    const Shared<Configuration>& configuration;
    const Shared<DisplaySize>& display;
    FrameMatcher* const matcher;

    DrawSettings settings;
    RenderTargetKey shown;  // what frames in between replace
    bool isSpread = false, isOutdated = false;
    RenderWorker worker;

    RenderTargetKey findShown(const Workload& workload);

public:
    // Without a matcher every workload is shown once.
    PictureDrawer(RenderResources& resources, const Shared<Configuration>& configuration, const Shared<DisplaySize>& display,
                  FrameMatcher* matcher = nullptr);

    uint32_t begin(const QueuedWorkload& queued) override;
    std::shared_ptr<RenderTarget> draw(const QueuedWorkload& queued, float weight, bool isFirst) override;
    void merge(const OverwrittenPicture& picture) override;

    // Whoever looks at the pictures locks them. They are locked while one is drawn.
    std::mutex mutex;
    WorkloadRenderer renderer;
};

}
