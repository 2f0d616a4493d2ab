// What the PC shows of a thread.
#pragma once

#include <string>

namespace base {

// Names the calling thread for debuggers and reports. The system keeps the first 15 bytes. It also gets a stack for signals.
void name_thread(const std::string& name);

// Without one, the calling thread could leave no report when its own stack is full.
void reserve_signal_stack();

// The calling thread lets others go first: somewhat, or whenever they have anything to do.
enum class Priority { Low, Idle };
void lower_priority(Priority priority);

}
