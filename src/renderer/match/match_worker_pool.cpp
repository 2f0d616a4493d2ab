/*
 * Hands out the numbers below a count to the calling thread and its helpers. One mutex guards the
 * counters and is let go while a task runs, and the last number to finish wakes the caller.
 */
#include "renderer/match/match_worker_pool.h"

#include "base/threads.h"

#include <utility>

namespace Vantor {

void MatchWorkerPool::run(u32 count, const Task& given)
{
    constexpr std::size_t worker_count = 3;  // with this thread, one for each view of a race of four
    while (workers.size() < worker_count) workers.emplace_back([this](const std::stop_token& stop) { workerLoop(stop); });

    Lock lock(mutex);
    task = &given;
    taskCount = count;
    // Between runs nextIndex equals taskCount, which keeps the workers asleep. The counters change
    // together under the lock.
    nextIndex = doneCount = 0;
    lock.unlock();
    begun.notify_all();
    lock.lock();
    runTasks(lock);
    done.wait(lock, [this] { return doneCount == taskCount; });
    if (const std::exception_ptr thrown = std::exchange(failure, nullptr)) std::rethrow_exception(thrown);
}

void MatchWorkerPool::workerLoop(const std::stop_token& stop)
{
    base::name_thread("Vantor Match");
    for (Lock lock(mutex); begun.wait(lock, stop, [this] { return nextIndex < taskCount; });) runTasks(lock);
}

void MatchWorkerPool::runTasks(Lock& lock)
{
    while (nextIndex < taskCount) {
        const u32 index = nextIndex++;
        std::exception_ptr thrown;
        lock.unlock();
        try {
            (*task)(index);
        } catch (...) {
            thrown = std::current_exception();
        }
        lock.lock();
        // A number whose task threw still counts as done, or run would wait forever. Of several
        // exceptions the last one stored is rethrown.
        if (thrown) failure = thrown;
        if (++doneCount == taskCount) done.notify_one();
    }
}

}
