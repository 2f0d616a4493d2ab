#include "base/errors.h"
#include "base/threads.h"
#include "os/device_threads.h"

#include <cstring>

namespace miravon {

constexpr u32 audio_data_size = 0xF80;  // of the microcode's data, which is loaded with each task
alignas(16) static u8 signal_memory[4096];

static bool run_rsp_task(Host& host, const OSTask& task)
{
    Microcode* const microcode = host.get_rsp_microcode(task);
    if (!microcode) {
        std::fprintf(stderr, "No registered RSP ucode for %u (returned `nullptr`)\n", task.type);
        return false;
    }
    std::memcpy(signal_memory + task_place, &task, sizeof task);
    std::memcpy(signal_memory, memory + (task.microcode_data.address & 0xFFFFF8), audio_data_size);
    const s32 exit_reason = microcode(signal_memory, task.microcode.address);
    if (exit_reason == task_done) return true;
    std::fprintf(stderr, "RSP ucode %u exited unexpectedly. exit_reason: %i\n", task.type, exit_reason);
    return false;
}

TaskThread::TaskThread(Host& host) : host(host), thread([this] { run(); }) {}

void TaskThread::run()
{
    base::name_thread("SP Task Thread");
    while (const auto task = tasks.pop()) {
        if (!run_rsp_task(host, *task)) base::fail("Failed to execute task type: %u\n", task->type);
        post_event(OSEvent::SignalProcessor);
    }
}

void TaskThread::stop()
{
    tasks.close_and_clear();
    if (thread.joinable()) thread.join();
}

GAME_ROUTINE(0x80007AB4, void, osSpTaskStartGo)(Ptr<OSTask> task)
{
    if (task->type == graphics_task) devices().graphics.push(*task);
    else devices().tasks.push(*task);
}

}
