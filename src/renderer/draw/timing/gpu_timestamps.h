// Lets the GPU note when it has done each part of a command list.
#pragma once

#include "renderer/draw/timing/gpu_profile.h"
#include "renderer/draw/worker.h"

namespace Vantor {

class GpuTimestamps {
    RenderWorker& worker;
    std::unique_ptr<rhi::RenderQueryPool> queryPool;
    std::vector<GpuWork> marks;  // each ends at the timestamp behind that of its own number
    bool profiling = false;

public:
    explicit GpuTimestamps(RenderWorker& worker) : worker(worker) {}

    // At the start of the worker's list. It measures when this is wanted, or the profile collects.
    void begin(bool isWanted = false);
    void mark(GpuWork work);  // what has been recorded since the last mark was this

    // Once the list has run. Nothing when it was not measured.
    std::optional<GpuTimes> resolve() const;
};

}
