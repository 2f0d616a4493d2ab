#include "base/semaphore.h"

#include <sched.h>

namespace base {

using namespace std::chrono_literals;

static bool is_kept_to_one_core()
{
    cpu_set_t cores;
    return sched_getaffinity(0, sizeof cores, &cores) == 0 && CPU_COUNT(&cores) == 1;
}

// Most waits are shorter than it takes the system to wake a thread. But where threads outnumber the cores, trying takes one
// from the thread that is waited for. So whenever this one has lost its core for a while, nobody tries for 300 times as long.
bool Semaphore::try_for_a_while()
{
    auto last = Clock::now();
    const auto end = last + 100us;
    if (last < cores_are_busy_until.load()) return false;
    while (last < end) {
        const bool is_acquired = sem_trywait(&count) == 0;
        const auto now = Clock::now();
        if (const auto lost = now - last; lost > 50us) cores_are_busy_until = now + 300 * lost;
        if (is_acquired) return true;
        __builtin_ia32_pause();
        last = now;
    }
    return false;
}

void Semaphore::acquire()
{
    static thread_local const bool others_can_run = !is_kept_to_one_core();
    if (others_can_run && try_for_a_while()) return;
    while (sem_wait(&count) != 0) {}  // a signal may end it early
}

}
