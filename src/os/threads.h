// The game's threads. Each is a thread of the PC, but only one runs at a time: whoever waits hands the processor on.
// There is no time slicing. A thread runs until it waits, stops or ends, or until a message call finds a ready thread of
// higher priority; translated code that makes no calls is interrupted for that (interruption.h).
#pragma once

#include "guest/routine.h"

#include <chrono>
#include <exception>

namespace miravon {

using namespace guest;

enum class ThreadState : u16 {
    Stopped,
    Queued,       // ready, running, or waiting for a message
    Blocked = 3,  // started again while it waited for a message
};

struct OSThread;
using ThreadQueue = Ptr<Ptr<OSThread>>;  // where the address of its first thread stands

struct OSThread {
    Ptr<OSThread> next;
    s32 priority;  // the highest runs first
    ThreadQueue queue;
    GAP(0x0C, 0x10)
    Small<ThreadState> state;
    GAP(0x12, 0x14)
    s32 id;
    GAP(0x18, 0x20)
    u32 companion;  // the number of the PC's thread; 0 once it has ended
    GAP(0x24, 0x28)
    u32 sp;
};
static_assert(sizeof(OSThread) == 0x2C);

// Ends a game thread, from inside any call that may wait.
struct thread_terminated : std::exception {};

// Where a thread may be missing, null stands for the calling one.
extern Routine<void(OSThread& thread, s32 id, Ptr<void(u32 argument)> entry, u32 argument, u32 sp, s32 priority)>
    osCreateThread;
extern Routine<void(OSThread& thread)> osStartThread;
extern Routine<void(Ptr<OSThread> thread)> osStopThread, osDestroyThread;
extern Routine<void(Ptr<OSThread> thread, s32 priority)> osSetThreadPri;
extern Routine<s32(Ptr<OSThread> thread)> osGetThreadPri, osGetThreadId;

// Whoever may not be interrupted (interruption.h) sets this, and afterwards the one that it gave. Each thread has its own.
extern Routine<u32(u32 mask)> set_interrupt_mask;
constexpr u32 no_interrupts = 1;

// A function of the game's port that runs on each new thread before the thread's own. Null for none.
void call_on_thread_start(HostFunction* function);

// Null in threads that are not the game's.
Ptr<OSThread> this_thread();

// Threads that prepare the console may use its queues before the first game thread runs. They must not wait.
bool is_game_thread();
void mark_init_thread();

// Threads in a queue stand by priority, and a new one before its equals.
inline constexpr ThreadQueue run_queue{0xFFFFFFFF};
void thread_queue_insert(ThreadQueue queue, OSThread& thread);
Ptr<OSThread> thread_queue_pop(ThreadQueue queue);
bool thread_queue_remove(ThreadQueue queue, OSThread& thread);

void schedule_thread(OSThread& thread);  // makes it ready
bool has_ready_threads();                // beside the one that runs
void check_running_queue();              // hands over to a ready thread of higher priority
void wait_in_queue(ThreadQueue queue);   // until another thread makes this one ready

// For loops that read a variable until another thread changes it. Those in such loops take turns.
void yield_hook();

// Ends every game thread: at once where it waits, else at its next message call. False when some still run after the limit.
bool stop_threads(std::chrono::milliseconds limit);

}
