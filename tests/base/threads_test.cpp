#include "base/threads.h"

#include <gtest/gtest.h>

#include <thread>

#include <sched.h>
#include <sys/resource.h>

using namespace base;

TEST(Threads, LetOthersGoFirst)
{
    const int before = getpriority(PRIO_PROCESS, id_t(gettid()));
    std::thread([] {
        lower_priority(Priority::Low);
        EXPECT_EQ(getpriority(PRIO_PROCESS, id_t(gettid())), 5);
        lower_priority(Priority::Idle);
        EXPECT_EQ(sched_getscheduler(gettid()), SCHED_IDLE);
    }).join();
    EXPECT_EQ(getpriority(PRIO_PROCESS, id_t(gettid())), before) << "the others stay as they were";
}
