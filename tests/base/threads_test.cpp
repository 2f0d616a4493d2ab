#include "base/threads.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <thread>

#include <sched.h>
#include <sys/resource.h>

using namespace base;

TEST(Threads, LetOthersGoFirst)
{
    const int before = getpriority(PRIO_PROCESS, id_t(gettid()));
    std::thread([=] {
        lower_priority(Priority::Low);
        EXPECT_EQ(getpriority(PRIO_PROCESS, id_t(gettid())), std::min(before + 5, 19));
        lower_priority(Priority::Idle);
        EXPECT_EQ(sched_getscheduler(gettid()), SCHED_IDLE);
    }).join();
    EXPECT_EQ(getpriority(PRIO_PROCESS, id_t(gettid())), before) << "the others stay as they were";
}
