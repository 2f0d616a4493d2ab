// Looks into the program's other threads, by a signal that each answers itself.
#pragma once

#include "diagnostics/stack.h"
#include "os/threads.h"

#include <vector>

namespace dravik {

// The system's numbers for them. Those of some libraries take no signals, and are left out.
std::vector<int> other_threads();

struct ThreadSample {
    Stack stack;
    guest::Ptr<miravon::OSThread> game_thread;
    bool is_in_system_call;
};

// Nothing when the thread has ended, or doesn't answer soon.
std::optional<ThreadSample> sample_thread(int thread);

// Or waits only for a processor. False while it sleeps.
bool is_running(int thread);

// In nanoseconds. It grows only while the thread runs.
s64 processor_time_of(int thread);

}
