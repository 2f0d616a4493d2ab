// Where the time goes.
#pragma once

#include <chrono>

namespace dravik {

// Samples the other threads about once a millisecond, and then reports the functions that the busy ones were in.
void profile_threads(std::chrono::milliseconds duration);

}
