#include "diagnostics/watches.h"

#include "base/log.h"
#include "diagnostics/access_size.h"
#include "diagnostics/crash.h"
#include "diagnostics/peek.h"
#include "diagnostics/symbols.h"

#include <algorithm>
#include <csignal>
#include <thread>
#include <utility>

#include <sys/mman.h>
#include <unistd.h>

namespace dravik {

using namespace std::chrono_literals;

// The address may be a physical one.
static u8& byte_at(u32 address) { return *guest::Ptr<u8>(address | guest::memory_start); }

void watch_changes(u32 address, const Probes& probes)
{
    constexpr int most_changes = 6;
    u8 known = peek(byte_at(address));
    for (int changes = 0; changes < most_changes;) {
        const u8 value = peek(byte_at(address));
        if (value == known) continue;
        base::log("[watch] %08X: %02X -> %02X", address, std::exchange(known, value), value);
        probes.dump_all_stacks();
        ++changes;
    }
}

// The processor's own breakpoints are out of a program's reach in virtual machines. So the byte's page is closed, and opened for
// a single step of each instruction that faults there. What another thread does during that step isn't seen.

namespace {

// Handlers of signals can't write reports. They leave them here.
struct Site {
    std::atomic<greg_t> instruction;
    std::atomic<bool> is_filled;
    Stack stack;
    int thread;
    u8 value;
};

}

constexpr std::uintptr_t page_size = 4096;
constexpr greg_t single_step = 0x100;

static u8* watched_byte;
static Site hwwatch_sites[63];
static struct sigaction other_faults;
static constinit thread_local Site* stepped_site = nullptr;
static constinit thread_local bool is_ending_step = false;  // its own read faults if another thread has closed the page

static std::uintptr_t page_of(const void* place) { return reinterpret_cast<std::uintptr_t>(place) & ~(page_size - 1); }
static void protect_page(int access) { mprotect(reinterpret_cast<void*>(page_of(watched_byte)), page_size, access); }

// Null for an instruction that has its site already, and when all are taken.
static Site* claim_site(greg_t instruction)
{
    for (Site& site : hwwatch_sites) {
        greg_t known = 0;
        if (site.instruction.compare_exchange_strong(known, instruction)) return &site;
        if (known == instruction) break;
    }
    return nullptr;
}

static void begin_step(int number, siginfo_t* info, void* interrupted)
{
    if (page_of(info->si_addr) != page_of(watched_byte)) return other_faults.sa_sigaction(number, info, interrupted);
    auto& context = *static_cast<ucontext_t*>(interrupted);
    const greg_t instruction = context.uc_mcontext.gregs[REG_RIP];
    const auto distance = std::size_t(watched_byte - static_cast<u8*>(info->si_addr));
    if (!stepped_site && !is_ending_step && distance < access_size(reinterpret_cast<const u8*>(instruction))) {
        stepped_site = claim_site(instruction);
        if (stepped_site) stepped_site->stack = interrupted_stack(context);
    }
    context.uc_mcontext.gregs[REG_EFL] |= single_step;
    protect_page(PROT_READ | PROT_WRITE);
}

static void end_step(int, siginfo_t*, void* interrupted)
{
    static_cast<ucontext_t*>(interrupted)->uc_mcontext.gregs[REG_EFL] &= ~single_step;
    if (Site* const site = std::exchange(stepped_site, nullptr)) {
        is_ending_step = true;
        site->value = peek(*watched_byte);
        is_ending_step = false;
        site->thread = gettid();
        site->is_filled = true;
    }
    protect_page(PROT_NONE);
}

void watch_accesses(u32 address)
{
    watched_byte = &byte_at(address);
    struct sigaction action = {};
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
    action.sa_sigaction = end_step;
    sigaction(SIGTRAP, &action, nullptr);
    action.sa_sigaction = begin_step;
    sigaction(SIGSEGV, &action, &other_faults);
    protect_page(PROT_NONE);

    for (const Site& site : hwwatch_sites) {
        while (!site.is_filled) std::this_thread::sleep_for(20ms);
        const std::lock_guard lock(report_mutex());
        base::log("[hwwatch] value %02X, thread %d:%s", site.value, site.thread, game_functions_of(site.stack).c_str());
    }
}

}
