// The time that the program may take to end, beside what a slow disk needs. Whatever hangs, it is gone when that is over, and the
// log tells what it was.
#pragma once

#include <atomic>
#include <chrono>
#include <functional>

namespace dravik {

// Its owner must end the program rather than destroy it.
class Deadline {
public:
    using Time = std::chrono::milliseconds;

    struct Share {
        const char* name;
        Time time;
    };

    explicit Deadline(std::initializer_list<Share> shares);

    // For a step that keeps to a limit by itself, and says whether it got through.
    bool wait(const Share& share, const std::function<bool(Time limit)>& step);

    // For one that can't: it has all the time that is left.
    void begin(const Share& share) { current = share.name; }

private:
    std::atomic<const char*> current;
};

}
