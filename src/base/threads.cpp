#include "base/threads.h"

#include <pthread.h>
#include <sched.h>
#include <sys/resource.h>
#include <unistd.h>

namespace base {

void name_thread(const std::string& name) { pthread_setname_np(pthread_self(), name.substr(0, 15).c_str()); }

void lower_priority(Priority priority)
{
    constexpr sched_param none{};
    if (priority == Priority::Idle) sched_setscheduler(gettid(), SCHED_IDLE, &none);
    else setpriority(PRIO_PROCESS, id_t(gettid()), 5);
}

}
