/*
 * Shows presents one after another on a thread of its own. The recording thread fills a place of
 * the ring and publishes it; the queue's thread takes it, draws and shows the frames of its
 * progress, and gives the place back. The mutex guards the drawn number and the statistics, which
 * other threads ask for, and is not held while a picture is drawn or waits for its time.
 */
#include "renderer/present/present_queue.h"

#include "base/threads.h"

#include <algorithm>

namespace Vantor {

PresentQueue::PresentQueue(Screen& screen) : screen(screen), thread([this](const std::stop_token& stop) { run(stop); }) {}

void PresentQueue::publish(Present& present)
{
    // Numbered before the ring hands the place over, since the other thread reads the id. The
    // first gets 1, so a wait for present 0 is met at once.
    present.id = ++published;
    ring.publish();
}

bool PresentQueue::hasDrawn(uint64_t present)
{
    const std::lock_guard lock(mutex);
    return drawn >= present;
}

bool PresentQueue::waitUntilDrawn(uint64_t present, const std::stop_token& stop)
{
    std::unique_lock lock(mutex);
    return changed.wait(lock, stop, [&] { return drawn >= present; }) && !stop.stop_requested();
}

void PresentQueue::finishDrawing(const Present& present)
{
    const std::lock_guard lock(mutex);
    drawn = std::max(drawn, present.id);
    changed.notify_all();
}

PresentStatistics PresentQueue::getStatistics()
{
    const std::lock_guard lock(mutex);
    return statistics;
}

void PresentQueue::run(const std::stop_token& stop)
{
    base::name_thread("Vantor Present");
    while (const Present* const present = ring.take(stop)) {
        show(*present, stop);
        // Needed for a present without any frame, which show leaves unmarked. It comes before the
        // release, as the present lies in the ring.
        finishDrawing(*present);
        ring.release();
    }
}

void PresentQueue::show(const Present& present, const std::stop_token& stop)
{
    PresentProgress& progress = *present.progress;
    progress.beginPresent();
    // A display that is slower than the game leaves pictures out. When drawing is slower, each one counts.
    constexpr std::chrono::milliseconds half_a_retrace(8);
    const bool isOld = ring.hasNext() && progress.hasWaited(half_a_retrace);
    while (const auto frame = progress.next(stop)) {
        const bool isDrawn = !isOld && screen.draw(present, frame->picture.get());
        finishDrawing(present);  // the game's next picture can be drawn while this one waits for its time
        if (isDrawn) {
            preciseSleepUntil(lastShown + frame->interval);
            lastShown = Clock::now();
            screen.show();
        }
        const std::lock_guard lock(mutex);
        ++(isDrawn ? statistics.shown : statistics.leftOut);
        if (isDrawn)
            statistics.latencies.push(std::chrono::duration<double, std::milli>(Clock::now() - present.requested).count());
        // An old present gives up one frame undrawn, is counted once, and leaves the rest of its
        // progress.
        if (isOld) return;
    }
}

}
