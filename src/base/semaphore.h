// Lets one thread wait until another lets it go on.
#pragma once

#include <atomic>
#include <chrono>

#include <semaphore.h>

namespace base {

class Semaphore {
    using Clock = std::chrono::steady_clock;

    sem_t count;
    inline static std::atomic<Clock::time_point> cores_are_busy_until{};

    bool try_for_a_while();

public:
    Semaphore() { sem_init(&count, 0, 0); }
    ~Semaphore() { sem_destroy(&count); }
    Semaphore(const Semaphore&) = delete;

    void release() { sem_post(&count); }
    void acquire();
};

}
