#include "base/semaphore.h"

namespace base {

// Many waits are shorter than it takes the system to wake a thread. But who tries for longer than that takes the processor
// from the others, and most waits last until the next retrace.
void Semaphore::acquire()
{
    constexpr int tries = 100;
    for (int i = 0; i < tries; ++i) {
        if (sem_trywait(&count) == 0) return;
        __builtin_ia32_pause();
    }
    while (sem_wait(&count) != 0) {}  // a signal may end it early
}

}
