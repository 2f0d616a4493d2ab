/*
 * Runs tasks on one thread, and keeps the future of the latest for its owner to wait on.
 */
#include "renderer/present/queues/pipelined_sync_worker.h"

#include "base/threads.h"

namespace Vantor {

PipelinedSyncWorker::PipelinedSyncWorker()
    : thread([this] {
          base::name_thread("Vantor Sync");
          while (auto task = tasks.pop()) (*task)();
      })
{}

PipelinedSyncWorker::~PipelinedSyncWorker() { tasks.close(); }

void PipelinedSyncWorker::run(std::function<void()> work)
{
    std::packaged_task<void()> task(std::move(work));
    done = task.get_future();
    tasks.push(std::move(task));
}

void PipelinedSyncWorker::wait()
{
    // Rethrows what the task threw, and leaves the future invalid, so a second wait returns at
    // once.
    if (done.valid()) done.get();
}

}
