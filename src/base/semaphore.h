// Lets one thread wait until another lets it go on.
#pragma once

#include <semaphore.h>

namespace base {

class Semaphore {
    sem_t count;

public:
    Semaphore() { sem_init(&count, 0, 0); }
    ~Semaphore() { sem_destroy(&count); }
    Semaphore(const Semaphore&) = delete;

    void release() { sem_post(&count); }
    void acquire();
};

}
