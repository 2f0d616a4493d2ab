/*
 * Takes presents from a deque on a thread of its own, acquires the screen, and draws and shows the
 * frames of each present's progress. Acquiring and showing go through waitForDisplay, which lets
 * go of the mutex but first notes what the thread waits for and since when. Other threads wait on
 * the same condition variable and judge by that note whether the display holds the queue up. The
 * drawn number tells them which presents are done with their pictures.
 */
#include "renderer/present/queues/present_queue.h"

#include "base/threads.h"

namespace Vantor {

constexpr std::chrono::milliseconds longest_retrace{20};

PresentQueue::PresentQueue(Screen& screen, Timekeeper& time)
    : screen(screen), time(time), thread([this](const std::stop_token& stop) { run(stop); })
{}

void PresentQueue::push(Present present)
{
    constexpr std::size_t most_waiting = 4;
    // Counted outside the mutex, so push and lastPresent belong to one thread.
    present.id = ++pushed;
    const std::lock_guard lock(mutex);
    // A fifth present pushes out the oldest of four. Whoever waits for the lost number is released
    // by take, which moves the drawn number past it.
    if (waiting.size() == most_waiting) {
        waiting.pop_front();
        ++statistics.leftOut;
    }
    waiting.push_back(std::move(present));
    changed.notify_all();
}

Clock::duration PresentQueue::timeLeft(Clock::duration longest) const
{
    // The limit counts only while the thread is at the display. Of 4 ms, 1 ms is left when it has
    // waited there for 3, and never less than 0. The caller holds the mutex.
    if (display.state == DisplayWait::Free) return longest;
    return std::max(display.since + longest - time.now(), Clock::duration(0));
}

// False when the display has kept the queue's thread waiting for longer than this before the condition was met, or the caller's
// shall stop.
bool PresentQueue::waitInTime(std::unique_lock<std::mutex>& lock, const std::stop_token& stop, Clock::duration longest,
                              const auto& condition)
{
    while (!condition()) {
        const Clock::duration left = timeLeft(longest);
        if (left == Clock::duration(0) || stop.stop_requested()) return false;
        // A change at the display also wakes the caller, because the time left must be worked out
        // again: a wait without limit gets one as soon as the thread goes to the display.
        const auto hasNews = [&, before = display] { return condition() || display != before; };
        if (display.state == DisplayWait::Free) changed.wait(lock, stop, hasNews);
        else time.wait(changed, lock, stop, left, hasNews);
    }
    return true;
}

void PresentQueue::runBetweenPresents(const std::function<void()>& work)
{
    std::unique_lock lock(mutex);
    if (!waitInTime(lock, {}, longest_retrace, [this] { return display.state != DisplayWait::Presenting; })) return;
    // Set under the same lock as the check above, so a present that comes now sees it in
    // waitForDisplay and waits until the work is done.
    isWorking = true;
    lock.unlock();
    work();
    lock.lock();
    isWorking = false;
    changed.notify_all();
}

bool PresentQueue::hasDrawn(u64 present) const
{
    const std::lock_guard lock(mutex);
    return drawn >= present;
}

void PresentQueue::waitUnlessHeldUp(const std::function<bool()>& condition)
{
    std::unique_lock lock(mutex);
    waitInTime(lock, {}, patience, condition);
}

void PresentQueue::noteDrawnWorkload()
{
    const std::lock_guard lock(mutex);
    changed.notify_all();
}

bool PresentQueue::waitForTurn(u64 present, const std::stop_token& stop)
{
    std::unique_lock lock(mutex);
    waitInTime(lock, stop, patience, [&] { return drawn >= present; });
    return !stop.stop_requested();
}

PresentStatistics PresentQueue::getStatistics() const
{
    const std::lock_guard lock(mutex);
    return statistics;
}

// After a wait, pictures are left out for newer ones that are drawn already. When it is drawing that is slow, each one counts.
// After a wait of more than a retrace only the newest does.
void PresentQueue::waitForDisplay(DisplayWait::State state, const auto& function)
{
    std::unique_lock lock(mutex);
    if (state == DisplayWait::Presenting) changed.wait(lock, [this] { return !isWorking; });
    display = {state, time.now()};
    changed.notify_all();
    lock.unlock();
    function();
    lock.lock();
    const auto hasTaken = [this](Clock::duration longest) { return timeLeft(longest) == Clock::duration(0); };
    // Asked before the display is set free again, as a free one has all its time left. After 3 ms
    // nothing is left out, after 10 ms only what has a drawn successor and is drawn itself, and
    // after 25 ms all but the newest. One always stays, which take relies on.
    const bool onlyNewest = hasTaken(longest_retrace);
    const auto areDrawn = [this] { return waiting[0].progress->isDrawn() && waiting[1].progress->isDrawn(); };
    if (hasTaken(patience))
        for (; waiting.size() > 1 && (onlyNewest || areDrawn()); waiting.pop_front()) ++statistics.leftOut;
    display = {};
    changed.notify_all();
}

Present PresentQueue::take()
{
    const std::lock_guard lock(mutex);
    Present present = std::move(waiting.front());
    waiting.pop_front();
    // All earlier presents are shown or left out by now, so those who wait for them may go on
    // before this one is drawn.
    drawn = present.id - 1;
    changed.notify_all();
    return present;
}

void PresentQueue::run(const std::stop_token& stop)
{
    base::name_thread("Vantor Present");
    for (std::unique_lock lock(mutex);
         changed.wait(lock, stop, [this] { return !waiting.empty(); }) && !stop.stop_requested();) {
        lock.unlock();
        bool hasScreen = false;
        waitForDisplay(DisplayWait::Acquiring, [&] { hasScreen = screen.acquire(); });
        // Taken only after the screen was acquired, so that a slow display can still have it
        // replaced by a newer one.
        const Present present = take();
        show(present, hasScreen, stop);
        lock.lock();
        drawn = present.id;
        changed.notify_all();
    }
}

void PresentQueue::showInTime(Clock::duration interval)
{
    time.sleepUntil(lastShown + interval);
    lastShown = time.now();
    waitForDisplay(DisplayWait::Presenting, [this] { screen.show(); });
}

void PresentQueue::show(const Present& present, bool hasScreen, const std::stop_token& stop)
{
    bool isFirst = true;
    for (; const auto frame = present.progress->next(isFirst, stop); isFirst = false) {
        // The first frame uses the screen that run has acquired. Once there is none, the remaining
        // frames of this present are taken and counted, but not tried again.
        if (hasScreen && !isFirst) waitForDisplay(DisplayWait::Acquiring, [&] { hasScreen = screen.acquire(); });
        if (hasScreen) screen.draw(present, *frame);
        std::unique_lock lock(mutex);
        drawn = present.id;  // the game's next picture can be drawn while this one waits for its time
        changed.notify_all();
        if (!hasScreen) {
            ++statistics.leftOut;
            continue;
        }
        lock.unlock();
        showInTime(frame->interval);
        lock.lock();
        ++statistics.shown;
        statistics.latencies.push(std::chrono::duration<double, std::milli>(time.now() - present.requested).count());
        lock.unlock();
        screen.noteShown(present, *frame);
    }
    const std::lock_guard lock(mutex);
    statistics.leftOut += isFirst;  // its workload was left out for a newer one
}

}
