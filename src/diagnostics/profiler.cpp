#include "diagnostics/profiler.h"

#include "base/log.h"
#include "diagnostics/crash.h"
#include "diagnostics/symbols.h"
#include "diagnostics/threads.h"

#include <map>
#include <thread>
#include <utility>

namespace dravik {

using namespace std::chrono_literals;

namespace {

using Counts = std::map<std::uintptr_t, u32>;  // by instruction

struct ThreadProfile {
    s64 processor_time;
    u32 running_ticks = 0;
    Counts self = {}, on_stack = {};
};

}

static void take_sample(int thread, ThreadProfile& profile)
{
    constexpr std::size_t deepest = 32;
    // Asking a thread that sleeps would wake it, and then it would seem to have run at the next tick too.
    const s64 time = processor_time_of(thread);
    if (std::exchange(profile.processor_time, time) == time || !is_running(thread)) return;
    const auto sample = sample_thread(thread);
    if (!sample || sample->is_in_system_call) return;

    ++profile.running_ticks;
    ++profile.self[sample->stack.addresses[0]];
    for (std::size_t frame = 0; frame < std::min(sample->stack.depth, deepest); ++frame)
        ++profile.on_stack[instruction_of(sample->stack, frame)];
}

// The greatest count first.
static std::vector<std::pair<u32, std::string>> aggregate_by_symbol(const Counts& counts)
{
    std::map<std::string, u32> sums;
    for (const auto& [instruction, count] : counts) {
        const Symbol symbol = find_symbol(instruction);
        sums[!symbol.name.empty() ? symbol.name : !symbol.module.empty() ? symbol.module + "!?" : "?"] += count;
    }
    std::vector<std::pair<u32, std::string>> functions;
    for (const auto& [name, sum] : sums) functions.emplace_back(sum, name);
    std::ranges::sort(functions, std::greater());
    return functions;
}

static void print_functions(const char* label, const Counts& counts, std::size_t most, u32 running_ticks)
{
    auto functions = aggregate_by_symbol(counts);
    functions.resize(std::min(functions.size(), most));
    for (const auto& [count, name] : functions)
        base::log("[profile]   %s %5.1f%% %s", label, count * 100.0 / running_ticks, name.c_str());
}

static void print_profile(const std::map<int, ThreadProfile>& profiles, u32 ticks, std::chrono::duration<double> time)
{
    std::vector<std::pair<u32, int>> busy;
    for (const auto& [thread, profile] : profiles)
        if (profile.running_ticks >= ticks / 50) busy.emplace_back(profile.running_ticks, thread);
    std::ranges::sort(busy, std::greater());

    const std::lock_guard lock(report_mutex());
    base::log("[profile] %u ticks over %.1f s; per thread: share of ticks it was running, then its top functions by self time "
              "and by time on the stack",
              ticks, time.count());
    for (const auto& [running_ticks, thread] : busy) {
        base::log("[profile] thread %d: %.1f%%", thread, running_ticks * 100.0 / ticks);
        print_functions("self", profiles.at(thread).self, 12, running_ticks);
        print_functions("total", profiles.at(thread).on_stack, 25, running_ticks);
    }
}

void profile_threads(std::chrono::milliseconds duration)
{
    using Clock = std::chrono::steady_clock;
    constexpr u32 ticks_per_search = 1000;
    std::map<int, ThreadProfile> profiles;
    u32 ticks = 0;
    const Clock::time_point start = Clock::now();
    for (; Clock::now() - start < duration; ++ticks) {
        if (ticks % ticks_per_search == 0)
            for (const int thread : other_threads()) profiles.emplace(thread, ThreadProfile{processor_time_of(thread)});
        for (auto& [thread, profile] : profiles) take_sample(thread, profile);
        std::this_thread::sleep_for(1ms);
    }
    print_profile(profiles, ticks, Clock::now() - start);
}

}
