// Draws the game's pictures on one thread, for another that shows them.
#pragma once

#include "renderer/draw/workload_renderer.h"
#include "renderer/present/configuration.h"
#include "renderer/present/frames/frame_pool.h"
#include "renderer/present/frames/frame_watcher.h"
#include "renderer/present/pictures/picture_settings.h"
#include "renderer/present/queues/workload_queue.h"
#include "renderer/present/shared.h"

namespace Vantor {

class PictureDrawer final : public FrameDrawer {
    RenderResources& resources;
    const Shared<Configuration>& configuration;
    const Shared<DisplaySize>& display;
    FrameWatcher* const watcher;

    DrawSettings settings;
    FrameMatcher matcher;
    bool isSpread = false;  // the workload, over several frames
    FramePool frames;
    RenderWorker worker;
    GpuTimestamps timestamps{worker};
    FrameTimings* const timings;
    MovingRecords seen;  // by another camera than the game's

    const MovingRecords& moveCameras(const Workload& workload, const MovingRecords& between, const Matrix& movement);

public:
    PictureDrawer(RenderResources& resources, const Shared<Configuration>& configuration, const Shared<DisplaySize>& display,
                  FrameWatcher* watcher = nullptr, FrameTimings* timings = nullptr);

    u32 begin(QueuedWorkload& queued, const Workload* previous) override;
    void draw(const QueuedWorkload& queued, float weight) override;
    std::shared_ptr<RenderTarget> keep(u32 address) override;
    void merge(const OverwrittenPicture& picture) override;

    // Whoever looks at the pictures locks them. They are locked while one is drawn.
    std::mutex mutex;
    WorkloadRenderer renderer;
};

}
