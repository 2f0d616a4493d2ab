#include "os/timers.h"

#include "base/mailbox.h"
#include "base/threads.h"
#include "os/live_records.h"

#include <map>
#include <set>
#include <thread>

namespace miravon {

using Clock = std::chrono::steady_clock;
using Microseconds = std::chrono::microseconds;

namespace {

struct ArmedTimer {
    Ptr<OSTimer> record;
    u64 due;  // in counts
    u64 interval;
    Ptr<MessageQueue> queue;
    Message message;
};

// Timers in the order in which they are due, at the same time by their addresses.
class ArmedTimers {
    std::map<std::pair<u64, Ptr<OSTimer>>, ArmedTimer> in_order;
    std::map<Ptr<OSTimer>, u64> due;

public:
    void arm(const ArmedTimer& timer)
    {
        if (const auto old = due.find(timer.record); old != due.end()) in_order.erase({old->second, timer.record});
        due[timer.record] = timer.due;
        in_order[{timer.due, timer.record}] = timer;
    }

    const ArmedTimer* first() const { return in_order.empty() ? nullptr : &in_order.begin()->second; }

    void fire_first()
    {
        ArmedTimer timer = in_order.extract(in_order.begin()).mapped();
        due.erase(timer.record);
        enqueue_external_message({.queue = timer.queue, .message = timer.message, .can_wait = true});
        if (!timer.interval) return;
        timer.due = get_count() + timer.interval;
        arm(timer);
    }
};

// Owns the armed timers. What the game's threads set arrives by mailbox.
class TimerThread {
    base::Mailbox<ArmedTimer> set_timers;
    std::thread thread{[this] { run(); }};

    void run();

public:
    ~TimerThread()
    {
        set_timers.close();
        thread.join();
    }
    void set(const ArmedTimer& timer) { set_timers.push(timer); }
};

}

static const Clock::time_point clock_start = Clock::now();

// Never destroyed: a copy of the process, in which this thread doesn't run, would wait for it at its exit.
static auto& timer_thread = *new std::unique_ptr<TimerThread>;

std::chrono::nanoseconds time_since_start() { return Clock::now() - clock_start; }

u64 get_count()
{
    return u64(std::chrono::duration_cast<Microseconds>(time_since_start()).count()) * counts_per_millisecond / 1000;
}

// The clock can't hold all that a timer can.
static Clock::time_point time_of(u64 count)
{
    constexpr u64 century = counts_per_millisecond * std::chrono::milliseconds(std::chrono::years(100)).count();
    const std::chrono::duration<f64, std::milli> time(f64(std::min(count, century)) / counts_per_millisecond);
    return clock_start + std::chrono::ceil<Microseconds>(time);
}

void TimerThread::run()
{
    base::name_thread("Timer Thread");
    ArmedTimers timers;
    for (;;) {
        while (const auto set = set_timers.try_pop()) timers.arm(*set);  // it may replace one that is due by now
        const ArmedTimer* next = timers.first();
        if (next && next->due <= get_count()) {
            timers.fire_first();
            continue;
        }
        const auto set = next ? set_timers.pop_until(time_of(next->due)) : set_timers.pop();
        if (set) timers.arm(*set);
        else if (set_timers.is_closed()) return;
    }
}

void start_timers() { timer_thread = std::make_unique<TimerThread>(); }
void stop_timers() { timer_thread.reset(); }

GAME_ROUTINE(0x8000C970, u32, osGetCount)() { return u32(get_count()); }
GAME_ROUTINE(0x800073B0, u64, osGetTime)() { return get_count(); }

GAME_ROUTINE(0x8000E3D0, s32, osSetTimer)
(OSTimer& timer, u64 countdown, u64 interval, Ptr<MessageQueue> queue, Message message)
{
    timer.interval = interval;
    timer.value = get_count() + (countdown ? countdown : interval);
    timer.queue = queue;
    timer.message = message;
    keep_live(address_of(timer), sizeof timer);
    timer_thread->set({address_of(timer), timer.value, interval, queue, message});
    return 0;
}

}
