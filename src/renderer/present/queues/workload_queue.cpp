/*
 * Draws workloads one at a time on a thread of its own, from a deque that the recording thread
 * fills. Before it draws one, it waits until the present that was asked for before is done with
 * its picture. The frames go into the workload's progress, from which the present queue shows
 * them, and the end of that progress lets a waiting present go on. A finished workload stays as
 * the last one, for the next to be compared with or to be drawn again.
 */
#include "renderer/present/queues/workload_queue.h"

#include "base/threads.h"

namespace Vantor {

WorkloadQueue::WorkloadQueue(FrameDrawer& drawer, PresentQueue& presents, const Timekeeper& time, FrameTimings* timings)
    : drawer(drawer), presents(presents), time(time), timings(timings), thread([this](const std::stop_token& stop) {
          run(stop);
      })
{}

static bool fillsOver(const FramebufferPair& pair, const FramebufferPair& older)
{
    // Both the rectangle and its scissor have to cover what the older pair drew, or a part of it
    // would still be seen.
    const auto covers = [&](const DrawCall& call) {
        return call.isClear() && call.rect.covers(older.drawColorArea) && call.scissor.rect.covers(older.drawColorArea);
    };
    return pair.colorImage == older.colorImage && std::ranges::any_of(pair.projections, [&](const Projection& projection) {
               return std::ranges::any_of(projection.drawCalls, covers);
           });
}

static bool drawsSameImage(const FramebufferPair& pair, const FramebufferPair& older)
{
    return pair.colorImage.address == older.colorImage.address;
}

static bool copiesPictures(const Workload& workload)
{
    return std::ranges::any_of(workload.drawCallTiles, &DrawCallTile::usesTileCopy);
}

// Nobody will see what is filled over before the display goes on. The rest is kept: a later frame may show it, and a frame may
// come in several workloads. When too many wait all the same, an old one goes, if possible one whose pictures are still in use.
void WorkloadQueue::dropOvertaken(const Workload& newest)
{
    constexpr std::size_t most_waiting = 6;
    // Each pair of the older workload needs a pair in the newest that replaces it. One without any
    // pairs counts as overtaken, while a picture that the game's own code has drawn never does.
    const auto isOvertaken = [&](const QueuedWorkload& older, const auto& replaces) {
        return !older.overwritten && std::ranges::all_of(older.workload.framebufferPairs, [&](const FramebufferPair& old) {
            return std::ranges::any_of(newest.framebufferPairs,
                                       [&](const FramebufferPair& pair) { return replaces(pair, old); });
        });
    };
    const auto drop = [&](const auto& older) {
        // A present may be waiting for frames of this workload, and would wait on if its progress
        // didn't end.
        older->progress->end();
        return waiting.erase(older);
    };

    bool mayBeCopied = copiesPictures(newest);
    // Goes from the newest to the oldest, and stops at a workload that copies pictures: it may
    // read what those before it have drawn, so they have to stay.
    for (auto older = waiting.end(); older != waiting.begin() && !mayBeCopied;) {
        if (isOvertaken(*--older, fillsOver)) older = drop(older);
        else mayBeCopied = copiesPictures(older->workload);
    }
    // With five waiting there is place for the new one; with six, one has to go first.
    if (waiting.size() < most_waiting) return;
    const auto redrawn = std::ranges::find_if(waiting, [&](const auto& older) { return isOvertaken(older, drawsSameImage); });
    drop(redrawn != waiting.end() ? redrawn : waiting.begin());
}

void WorkloadQueue::push(QueuedWorkload queued)
{
    // The condition is called with the presents' mutex held and takes this one inside it. Nothing
    // may therefore call the presents while it holds this mutex.
    presents.waitUnlessHeldUp([this] {
        const std::lock_guard lock(mutex);
        return hasRoom();
    });
    const std::lock_guard lock(mutex);
    // Asked again, because the wait also ends without room when the display holds the queue up.
    if (!hasRoom()) dropOvertaken(queued.workload);
    waiting.push_back(std::move(queued));
    changed.notify_all();
}

Workload WorkloadQueue::takeSpare()
{
    const std::lock_guard lock(mutex);
    return std::exchange(spare, {});
}

std::vector<u64> WorkloadQueue::undrawn()
{
    const std::lock_guard lock(mutex);
    std::vector<u64> ids;
    if (beingDrawn) ids.push_back(*beingDrawn);
    for (const QueuedWorkload& queued : waiting) ids.push_back(queued.workload.id);
    return ids;
}

std::optional<QueuedWorkload> WorkloadQueue::takeLast()
{
    std::unique_lock lock(mutex);
    changed.wait(lock, [this] { return waiting.empty() && !beingDrawn; });
    return std::exchange(last, {});
}

std::optional<QueuedWorkload> WorkloadQueue::stop()
{
    // Assigning an empty thread asks the old one to stop and joins it, so what follows has the
    // members to itself.
    thread = {};
    for (QueuedWorkload& queued : waiting)
        if (!queued.overwritten) last = std::move(queued);
    if (last) last->progress.reset();  // its frames must not outlive their GPU
    return std::move(last);
}

// One is drawn while the next one waits; more would only make the player wait.
bool WorkloadQueue::hasRoom() const { return waiting.size() + beingDrawn.has_value() < 2; }

bool WorkloadQueue::hasNext()
{
    const std::lock_guard lock(mutex);
    return !waiting.empty();
}

std::optional<QueuedWorkload> WorkloadQueue::take(const std::stop_token& stop)
{
    std::unique_lock lock(mutex);
    if (!changed.wait(lock, stop, [this] { return !waiting.empty(); }) || stop.stop_requested()) return {};
    QueuedWorkload queued = std::move(waiting.front());
    waiting.pop_front();
    // Set under the lock that takes it from the deque, so takeLast and hasRoom don't miss it in
    // between.
    beingDrawn = queued.workload.id;
    return queued;
}

void WorkloadQueue::finish(QueuedWorkload queued)
{
    const std::lock_guard lock(mutex);
    beingDrawn.reset();
    // A picture in place of a workload leaves the last one as it was, as the next workload can't
    // be compared with it.
    if (!queued.overwritten) {
        if (last) spare = std::move(last->workload);
        last = std::move(queued);
    }
    changed.notify_all();
}

void WorkloadQueue::run(const std::stop_token& stop)
{
    base::name_thread("Vantor Workload");
    while (std::optional<QueuedWorkload> queued = take(stop)) {
        // When the thread shall stop nothing is drawn, but the progress still ends and the
        // workload is kept for stop to return.
        if (presents.waitForTurn(queued->lastPresent, stop)) drawFrames(*queued);
        queued->progress->end();
        finish(std::move(*queued));
        // After finish has made room and let go of the mutex: this wakes a push, which waits on
        // the presents' condition variable and not on this queue's.
        presents.noteDrawnWorkload();
    }
}

void WorkloadQueue::drawFrames(QueuedWorkload& queued)
{
    if (queued.overwritten) {
        drawer.merge(*queued.overwritten);
        queued.progress->add({});
        return;
    }
    const TimedSection section(timings, FrameTime::Workload);
    const auto start = time.now();
    // Read without the lock, since takeLast leaves it alone for as long as a workload is being
    // drawn.
    const u32 rate = drawer.begin(queued, last ? &last->workload : nullptr);
    // A display that is behind gets a frame less, and none in between while it has not even begun with the workload before.
    const bool isBehind = last && last->progress->waiting() > 1;
    const u32 count = plan.begin(queued.gameRate, presents.hasDrawn(queued.lastPresent) ? rate : 0, isBehind);
    const auto prepared = time.now();
    // At 20 frames a second there are 50 ms; if the preparation took 5, then 45 are left for
    // drawing. An unknown rate of 0 counts as 1, which gives a whole second.
    const auto budget = std::chrono::nanoseconds(std::chrono::seconds(1)) / std::max(queued.gameRate, 1u) - (prepared - start);

    const u32 address = queued.shownAddress.value_or(0);
    u32 drawn = 0;
    for (u32 i = 0; i < count; ++i) {
        const float planned = plan.takeFrame(), weight = queued.isRepeated ? queued.view.weight : planned;
        // What would come late is left out, and so is the rest when the game is further already.
        const auto spent = time.now() - prepared;
        // The first frame is drawn in any case, so the division has at least 1 below it. With 45
        // ms for three frames, the second may start until 15 ms and the third until 30. If the
        // first took 24, the second is late, and the third goes too, as 24 + 24 is more than 45.
        if (i > 0 && (hasNext() || spent > budget * i / count || spent + spent / drawn > budget)) continue;
        drawer.draw(queued, weight);
        // A single frame is shown from the game's own picture. With more, each needs a copy, or
        // the next would be drawn over it while it waits.
        queued.progress->add(
            {count > 1 ? drawer.keep(address) : nullptr, address, plan.interval(), queued.workload.id, i, count});
        ++drawn;
    }
}

}
