// What the PC shows of a thread.
#pragma once

#include <string>

namespace base {

// Names the calling thread for debuggers and reports. The system keeps the first 15 bytes.
void name_thread(const std::string& name);

}
