#include "base/threads.h"

#include <csignal>
#include <memory>
#include <tuple>

#include <pthread.h>
#include <sched.h>
#include <unistd.h>

namespace base {

namespace {

class SignalStack {
    static constexpr std::size_t size = 256 << 10;  // costs only the pages that are used
    const std::unique_ptr<char[]> room = std::make_unique_for_overwrite<char[]>(size);
    stack_t before;

public:
    SignalStack()
    {
        const stack_t stack{room.get(), 0, size};
        sigaltstack(&stack, &before);
    }
    ~SignalStack() { sigaltstack(&before, nullptr); }
};

}

void name_thread(const std::string& name)
{
    pthread_setname_np(pthread_self(), name.substr(0, 15).c_str());
    reserve_signal_stack();
}

void reserve_signal_stack() { static thread_local const SignalStack stack; }

void lower_priority(Priority priority)
{
    constexpr sched_param none{};
    if (priority == Priority::Idle) sched_setscheduler(gettid(), SCHED_IDLE, &none);
    else std::ignore = nice(5);  // of the calling thread alone, from where the player has started the program
}

}
