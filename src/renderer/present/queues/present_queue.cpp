#include "renderer/present/queues/present_queue.h"

#include "base/threads.h"

namespace Vantor {

PresentQueue::PresentQueue(Screen& screen, Timekeeper& time)
    : screen(screen), time(time), thread([this](const std::stop_token& stop) { run(stop); })
{}

void PresentQueue::push(Present present)
{
    constexpr std::size_t most_waiting = 4;
    present.id = ++pushed;
    const std::lock_guard lock(mutex);
    if (waiting.size() == most_waiting) {
        waiting.pop_front();
        ++statistics.leftOut;
    }
    waiting.push_back(std::move(present));
    changed.notify_all();
}

void PresentQueue::runBetweenPresents(const std::function<void()>& work)
{
    constexpr std::chrono::milliseconds longest_retrace{20};
    std::unique_lock lock(mutex);
    while (queueIsTaken) {
        if (hasWaited(longest_retrace)) return;
        changed.wait_for(lock, patience);
    }
    queueIsTaken = true;
    lock.unlock();
    work();
    lock.lock();
    queueIsTaken = false;
    changed.notify_all();
}

bool PresentQueue::hasDrawn(uint64_t present) const
{
    const std::lock_guard lock(mutex);
    return drawn >= present;
}

bool PresentQueue::isHeldUp() const
{
    const std::lock_guard lock(mutex);
    return hasLostPatience();
}

bool PresentQueue::waitForTurn(uint64_t present, const std::stop_token& stop)
{
    std::unique_lock lock(mutex);
    const auto isTurn = [&] { return drawn >= present || hasLostPatience(); };
    while (!changed.wait_for(lock, stop, patience, isTurn) && !stop.stop_requested()) {}
    return !stop.stop_requested();
}

PresentStatistics PresentQueue::getStatistics() const
{
    const std::lock_guard lock(mutex);
    return statistics;
}

void PresentQueue::waitForDisplay(const auto& function)
{
    std::unique_lock lock(mutex);
    waitingSince = time.now();
    lock.unlock();
    function();
    lock.lock();
    wasHeldUp |= hasLostPatience();
    waitingSince.reset();
}

// After a wait for the display only the newest picture counts. When it is drawing that is slow, each one does.
Present PresentQueue::take()
{
    const std::lock_guard lock(mutex);
    if (std::exchange(wasHeldUp, false))
        for (; waiting.size() > 1; waiting.pop_front()) ++statistics.leftOut;
    Present present = std::move(waiting.front());
    waiting.pop_front();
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
        waitForDisplay([&] { hasScreen = screen.acquire(); });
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
    std::unique_lock lock(mutex);
    changed.wait(lock, [this] { return !queueIsTaken; });
    queueIsTaken = true;
    lock.unlock();
    waitForDisplay([this] { screen.show(); });
    lock.lock();
    queueIsTaken = false;
    changed.notify_all();
}

void PresentQueue::show(const Present& present, bool hasScreen, const std::stop_token& stop)
{
    for (bool isFirst = true; const auto frame = present.progress->next(isFirst, stop); isFirst = false) {
        if (hasScreen && !isFirst) waitForDisplay([&] { hasScreen = screen.acquire(); });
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
}

}
