// Threads that help with a frame whose scenes are too much for one.
#pragma once

#include "base/numbers.h"

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

namespace Vantor {

class MatchWorkerPool {
public:
    using Task = std::function<void(u32)>;

    // Gives the task each number below the count once, here and on the workers, and waits until all are done. What it throws
    // there is thrown here.
    void run(u32 count, const Task& task);

private:
    using Lock = std::unique_lock<std::mutex>;

    void workerLoop(const std::stop_token& stop);
    void runTasks(Lock& lock);

    std::mutex mutex;
    std::condition_variable_any begun;
    std::condition_variable done;
    const Task* task = nullptr;
    u32 taskCount = 0, nextIndex = 0, doneCount = 0;
    std::exception_ptr failure;

    std::vector<std::jthread> workers;  // from the first run on
};

}
