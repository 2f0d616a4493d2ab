// Timed input from files, for tests and demonstrations. Each line holds seconds, buttons in hexadecimal, and a stick's x and y
// from -1 to 1, which may be left out.
#pragma once

#include "guest/memory.h"

#include <atomic>
#include <chrono>
#include <string>
#include <vector>

namespace dravik {

struct ScriptLine {
    f64 time;
    u32 buttons;
    f32 stick_x, stick_y;
};

class Script {
    std::vector<ScriptLine> lines;

public:
    // Adds a file's lines. Tells, by the option that asked for it, what can't be read.
    void load(const char* option, const std::string& path);

    // The last line of those whose time has come: a later line wins over an earlier one.
    const ScriptLine* active_line(f64 seconds) const;
};

// Runs from the game's first look at a controller on, for all scripts.
class ScriptClock {
    using Clock = std::chrono::steady_clock;
    std::atomic<Clock::rep> start = 0;

public:
    void start_once();
    f64 seconds() const;  // negative before the start
};

}
