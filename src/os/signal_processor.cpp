/*
 * Sorts the game's tasks into two queues: graphics tasks go to the renderer, others to a thread
 * that has the host run them one by one and posts the event after each.
 */
#include "base/errors.h"
#include "base/threads.h"
#include "os/device_threads.h"

namespace miravon {

TaskThread::TaskThread(Host& host) : host(host), thread([this] { run(); }) {}

void TaskThread::run()
{
    base::name_thread("SP Task Thread");
    while (const auto task = tasks.pop()) {
        if (!host.run_task(*task)) base::fail("Failed to execute task type: %u", task->type);
        post_event(OSEvent::SignalProcessor);
    }
}

void TaskThread::stop()
{
    // Closing comes first: pop() then gives nothing, run() returns and join() can end.
    tasks.close_and_clear();
    if (thread.joinable()) thread.join();
}

GAME_ROUTINE(0x80007AB4, void, osSpTaskStartGo)(Ptr<OSTask> task)
{
    if (task->type != graphics_task) return devices().tasks.push(*task);
    post_event(OSEvent::SignalProcessor);  // sound needs it next, however long the renderer is busy with an older picture
    devices().graphics.push(*task);
}

}
