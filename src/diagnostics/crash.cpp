#include "diagnostics/crash.h"

#include "base/log.h"
#include "base/save_writer.h"
#include "base/threads.h"
#include "diagnostics/symbols.h"
#include "os/threads.h"

#include <csignal>

#include <unistd.h>

namespace dravik {

using namespace std::chrono_literals;

namespace {

struct FatalSignal {
    int number;
    u32 code;  // reports read the same on every system
    struct sigaction before = {};
};

}

static FatalSignal fatal_signals[] = {
    {SIGSEGV, 0xC0000005}, {SIGBUS, 0xC0000006}, {SIGILL, 0xC000001D}, {SIGFPE, 0xC0000094}, {SIGABRT, 0}};

std::timed_mutex& report_mutex()
{
    static auto& mutex = *new std::timed_mutex;  // threads may report while the program ends
    return mutex;
}

static void print_cause(const FatalSignal& signal, const siginfo_t& info, const mcontext_t& registers)
{
    constexpr greg_t write_access = 2;
    if (signal.number == SIGABRT) return base::log("\n[crash] abort on thread %d", gettid());

    char access[32] = "", game_thread[32] = "";
    if (signal.number == SIGSEGV)
        std::snprintf(access, sizeof access, " (%s 0x%016lX)", registers.gregs[REG_ERR] & write_access ? "write" : "read",
                      reinterpret_cast<std::uintptr_t>(info.si_addr));
    if (const auto thread = miravon::this_thread())
        std::snprintf(game_thread, sizeof game_thread, " (game thread %d)", thread->id);
    base::log("\n[crash] exception 0x%08X at %016llX%s on thread %d%s", signal.code, registers.gregs[REG_RIP], access, gettid(),
              game_thread);
}

static void report(const FatalSignal& signal, const siginfo_t& info, const ucontext_t& context)
{
    // The thread may have crashed within another report.
    const std::unique_lock lock(report_mutex(), std::chrono::system_clock::now() + 1s);
    print_cause(signal, info, context.uc_mcontext);
    print_stack_trace(interrupted_stack(context));
}

static void crash_filter(int number, siginfo_t* info, void* context)
{
    constexpr unsigned seconds_for_report = 20;  // the thread may hold a lock that the report needs
    static constinit thread_local int crashes = 0;
    leave_broken_stack();

    const FatalSignal& signal = *std::ranges::find(fatal_signals, number, &FatalSignal::number);
    const int earlier = crashes++;
    if (earlier == 0) {
        alarm(seconds_for_report);
        report(signal, *info, *static_cast<ucontext_t*>(context));
    }
    if (earlier <= 1) base::finish_saving(10s);

    // A fault comes again as soon as the handler returns, a signal that was sent does not.
    sigaction(number, &signal.before, nullptr);
    if (info->si_code <= 0) raise(number);
}

void install_crash_handlers()
{
    base::reserve_signal_stack();
    struct sigaction action = {};
    action.sa_sigaction = crash_filter;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
    for (FatalSignal& signal : fatal_signals) sigaction(signal.number, &action, &signal.before);
}

}
