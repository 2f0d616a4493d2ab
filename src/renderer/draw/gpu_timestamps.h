// Lets the GPU note when it has done each part of a command list.
#pragma once

#include "renderer/draw/gpu_profile.h"
#include "renderer/draw/worker.h"

namespace Vantor {

class GpuTimestamps {
    RenderWorker& worker;
    std::unique_ptr<rhi::RenderQueryPool> queryPool;
    std::vector<GpuWork> marks;  // each ends at the timestamp behind that of its own number
    bool profiling = false;

public:
    explicit GpuTimestamps(RenderWorker& worker) : worker(worker) {}

    void begin();             // at the start of the worker's list
    void mark(GpuWork work);  // what has been recorded since the last mark was this

    // Once the list has run. Nothing unless the profile was collecting when it began.
    std::optional<GpuTimes> resolve() const;
};

}
