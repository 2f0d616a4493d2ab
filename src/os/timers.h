// The console's clock, and the timers that send a message when they are due.
#pragma once

#include "os/messages.h"

namespace miravon {

constexpr u64 counts_per_millisecond = 46875;

// Since the program started.
std::chrono::nanoseconds time_since_start();
u64 get_count();

struct OSTimer {
    GAP(0x00, 0x08)
    Wide<u64> interval;  // 0 for a timer that is due once
    Wide<u64> value;     // when it is due first
    Ptr<MessageQueue> queue;
    Message message;
};
static_assert(sizeof(OSTimer) == 32);

extern Routine<u32()> osGetCount;
extern Routine<u64()> osGetTime;

// Counts from now. Without a countdown the first interval is one. Setting a timer again replaces it.
extern Routine<s32(OSTimer& timer, u64 countdown, u64 interval, Ptr<MessageQueue> queue, Message message)> osSetTimer;

void start_timers();
void stop_timers();

}
