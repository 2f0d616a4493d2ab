#include "renderer/present/workload_queue.h"

#include "base/threads.h"

#include <unordered_set>

namespace Vantor {

WorkloadQueue::WorkloadQueue(FrameDrawer& drawer, PresentQueue& presents)
    : drawer(drawer), presents(presents), thread([this](const std::stop_token& stop) { run(stop); })
{}

// Nobody will see what is drawn anew before the display goes on. The rest is kept, since a later frame may show it.
void WorkloadQueue::dropOvertaken(const Workload& newest)
{
    constexpr std::size_t most_waiting = 6;
    std::unordered_set<u32> images;
    for (const FramebufferPair& pair : newest.framebufferPairs) images.insert(pair.colorImage.address);
    const auto isDrawnAnew = [&](const FramebufferPair& pair) { return images.contains(pair.colorImage.address); };
    for (auto older = waiting.begin(); older != waiting.end();) {
        const bool isOvertaken = !older->overwritten && std::ranges::all_of(older->workload.framebufferPairs, isDrawnAnew);
        if (!isOvertaken && waiting.size() < most_waiting) {
            ++older;
            continue;
        }
        older->progress->end();
        older = waiting.erase(older);
    }
}

void WorkloadQueue::push(QueuedWorkload queued)
{
    // One is drawn while the next one waits; more would only make the player wait.
    const auto hasRoom = [this] { return waiting.size() + beingDrawn.has_value() < 2; };
    std::unique_lock lock(mutex);
    while (!hasRoom() && !presents.isHeldUp()) changed.wait_for(lock, PresentQueue::patience, hasRoom);
    if (!hasRoom()) dropOvertaken(queued.workload);
    waiting.push_back(std::move(queued));
    changed.notify_all();
}

Workload WorkloadQueue::takeSpare()
{
    const std::lock_guard lock(mutex);
    return std::exchange(spare, {});
}

std::vector<uint64_t> WorkloadQueue::undrawn()
{
    const std::lock_guard lock(mutex);
    std::vector<uint64_t> ids;
    if (beingDrawn) ids.push_back(*beingDrawn);
    for (const QueuedWorkload& queued : waiting) ids.push_back(queued.workload.id);
    return ids;
}

std::optional<QueuedWorkload> WorkloadQueue::stop()
{
    thread = {};
    for (QueuedWorkload& queued : waiting)
        if (!queued.overwritten) last = std::move(queued);
    return std::move(last);
}

bool WorkloadQueue::hasNext()
{
    const std::lock_guard lock(mutex);
    return !waiting.empty();
}

void WorkloadQueue::run(const std::stop_token& stop)
{
    base::name_thread("Vantor Workload");
    for (std::unique_lock lock(mutex);
         changed.wait(lock, stop, [this] { return !waiting.empty(); }) && !stop.stop_requested();) {
        QueuedWorkload queued = std::move(waiting.front());
        waiting.pop_front();
        beingDrawn = queued.workload.id;
        lock.unlock();
        const bool isBehind = !presents.hasDrawn(queued.lastPresent);
        if (presents.waitForTurn(queued.lastPresent, stop)) drawFrames(queued, isBehind);
        queued.progress->end();
        lock.lock();
        beingDrawn.reset();
        if (!queued.overwritten) {
            if (last) spare = std::move(last->workload);
            last = std::move(queued);
        }
        changed.notify_all();
    }
}

void WorkloadQueue::drawFrames(const QueuedWorkload& queued, bool isBehind)
{
    if (queued.overwritten) {
        drawer.merge(*queued.overwritten);
        queued.progress->add({});
        return;
    }
    const auto start = Clock::now();
    const uint32_t count = plan.begin(queued.gameRate, drawer.begin(queued), isBehind);
    const auto prepared = Clock::now();
    const auto time = std::chrono::nanoseconds(std::chrono::seconds(1)) / std::max(queued.gameRate, 1u) - (prepared - start);

    uint32_t drawn = 0;
    for (uint32_t i = 0; i < count; ++i) {
        const float weight = plan.takeFrame();
        // What would come late is left out, and so is the rest when the game is further already.
        const auto spent = Clock::now() - prepared;
        if (i > 0 && (hasNext() || spent > time * i / count || spent + spent / drawn > time)) continue;
        queued.progress->add({.picture = drawer.draw(queued, weight, i == 0), .interval = plan.interval()});
        ++drawn;
    }
}

}
