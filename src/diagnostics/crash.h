// The program's last word.
#pragma once

#include <mutex>

namespace dravik {

// From now on a crash or an abort leaves a report in the log and saves what is pending. Then the program ends as it would have.
void install_crash_handlers();

// Whoever writes a report of several lines holds it.
std::timed_mutex& report_mutex();

}
