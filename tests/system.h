// A console whose operating system runs: the test's own calls may use message queues, and game threads can be started.
#pragma once

#include "os/messages.h"
#include "os/timers.h"
#include "tests/console.h"

class System : public Console {
    u32 next_stack = free_memory + 0x100000;

protected:
    void SetUp() override;
    void TearDown() override;

    // Its record and its stack lie behind those of the threads before it.
    miravon::OSThread& create_thread(Ptr<void(u32)> entry, s32 priority, u32 argument = 0);

    // Starts a thread, beside one that idles, and waits until a game thread calls finish.
    void run(miravon::OSThread& thread);
};

void finish();
