// What one thread needs to give work to the GPU.
#pragma once

#include "base/numbers.h"
#include "rhi/device.h"

namespace Vantor {

class RenderWorker {
    std::vector<std::shared_ptr<void>> kept;

public:
    explicit RenderWorker(rhi::RenderDevice& device) : device(device), list(device.createCommandList()) {}

    rhi::RenderDevice& device;
    const std::unique_ptr<rhi::RenderCommandList> list;  // null when the device has no memory left

    // Until the list that is being recorded has run.
    void keep(std::shared_ptr<void> object) { kept.push_back(std::move(object)); }

    void execute(rhi::RenderSwapChain* target = nullptr)
    {
        list->end();
        list->execute(target);
    }
    void wait()
    {
        list->wait();
        kept.clear();
    }
};

// Everything that is recorded in its scope has been done at its end.
class RenderWorkerScope {
    RenderWorker& worker;

public:
    explicit RenderWorkerScope(RenderWorker& worker) : worker(worker) { worker.list->begin(); }
    RenderWorkerScope(const RenderWorkerScope&) = delete;
    ~RenderWorkerScope()
    {
        worker.execute();
        worker.wait();
    }
};

}
