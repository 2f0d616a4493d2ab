#include "renderer/present/workload_queue.h"

#include "base/threads.h"

namespace Vantor {

WorkloadQueue::WorkloadQueue(FrameDrawer& drawer, PresentQueue& presents)
    : drawer(drawer), presents(presents), thread([this](const std::stop_token& stop) { run(stop); })
{}

void WorkloadQueue::run(const std::stop_token& stop)
{
    base::name_thread("Vantor Workload");
    while (const QueuedWorkload* const queued = ring.take(stop)) {
        // The picture before may not be drawn over until it is shown.
        const bool isBehind = !presents.hasDrawn(queued->lastPresent);
        if (!presents.waitUntilDrawn(queued->lastPresent, stop)) return;
        drawFrames(*queued, isBehind);
        ring.release();
    }
}

void WorkloadQueue::drawFrames(const QueuedWorkload& queued, bool isBehind)
{
    const auto start = Clock::now();
    const uint32_t count = plan.begin(queued.gameRate, drawer.begin(queued), isBehind);
    const auto prepared = Clock::now();
    const auto time = std::chrono::nanoseconds(std::chrono::seconds(1)) / std::max(queued.gameRate, 1u) - (prepared - start);

    uint32_t drawn = 0;
    for (uint32_t i = 0; i < count; ++i) {
        const float weight = plan.takeFrame();
        // What would come late is left out, and so is the rest when the game is further already.
        const auto spent = Clock::now() - prepared;
        if (i > 0 && (ring.hasNext() || spent > time * i / count || spent + spent / drawn > time)) continue;
        queued.progress->add({.picture = drawer.draw(queued, weight, i == 0), .interval = plan.interval()});
        ++drawn;
    }
    queued.progress->end();
}

}
