// What the PC shows of a thread.
#pragma once

#include <string>

namespace base {

// Names the calling thread for debuggers and reports. The system keeps the first 15 bytes.
void name_thread(const std::string& name);

// The calling thread lets others go first: somewhat, or whenever they have anything to do.
enum class Priority { Low, Idle };
void lower_priority(Priority priority);

}
