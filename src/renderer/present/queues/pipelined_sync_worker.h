// Finishes a workload while the thread that sent its list goes back to the game.
#pragma once

#include "base/mailbox.h"

#include <functional>
#include <future>
#include <thread>

namespace Vantor {

// The task may use whatever its owner's thread uses, as long as that waits for it first.
class PipelinedSyncWorker {
public:
    PipelinedSyncWorker();
    ~PipelinedSyncWorker();  // after its task

    void run(std::function<void()> work);  // once the one before was waited for
    void wait();

private:
    base::Mailbox<std::packaged_task<void()>> tasks;
    std::future<void> done;
    std::jthread thread;
};

}
