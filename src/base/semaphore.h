// Lets one thread wait until another lets it go on.
#pragma once

#include <cerrno>

#include <semaphore.h>

namespace base {

class Semaphore {
    sem_t count;

public:
    Semaphore() { sem_init(&count, 0, 0); }
    ~Semaphore() { sem_destroy(&count); }
    Semaphore(const Semaphore&) = delete;

    void release() { sem_post(&count); }

    // Tries for some microseconds first: most waits are shorter than it takes the system to wake a thread.
    void acquire()
    {
        for (int tries = 0; tries < 2000; ++tries) {
            if (sem_trywait(&count) == 0) return;
            __builtin_ia32_pause();
        }
        while (sem_wait(&count) != 0 && errno == EINTR) {}
    }
};

}
