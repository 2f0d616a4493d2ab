#include "tests/system.h"

#include <future>

using namespace std::chrono_literals;

namespace test_system {

using namespace miravon;
constexpr Section section = Section::Added;

extern Routine<void(u32)> idle;
GAME_ROUTINE(0x808F0000, void, idle)(u32) { idle_loop(); }

static std::promise<void> finished;

}

using namespace test_system;

void System::SetUp()
{
    Console::SetUp();
    mark_init_thread();
    start_timers();
}

void System::TearDown()
{
    EXPECT_TRUE(stop_threads(1min));
    stop_timers();
    Console::TearDown();
}

OSThread& System::create_thread(Ptr<void(u32)> entry, s32 priority, u32 argument)
{
    const Ptr<OSThread> thread{next_stack};
    next_stack += 0x10000;
    osCreateThread(*thread, s32(next_stack >> 16 & 0xFF), entry, argument, next_stack, priority);
    return *thread;
}

void System::run(OSThread& thread)
{
    finished = {};
    schedule_thread(create_thread(idle, 0));
    osStartThread(thread);
    EXPECT_EQ(finished.get_future().wait_for(60s), std::future_status::ready);
}

void finish() { finished.set_value(); }
