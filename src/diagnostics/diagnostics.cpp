#include "diagnostics/diagnostics.h"

#include "base/threads.h"
#include "diagnostics/gpu_report.h"
#include "diagnostics/profiler.h"
#include "diagnostics/task_dumps.h"
#include "diagnostics/watches.h"
#include "game/hooks.h"

#include <thread>

namespace dravik {

using std::chrono::seconds, std::this_thread::sleep_for;

static void start_thread(const char* name, std::function<void()> work)
{
    std::thread([=] {
        base::name_thread(name);
        work();
    }).detach();
}

static void start_periodic_report(const Probes& probes, void (Probes::*report)() const)
{
    start_thread("Report", [&probes, report] {
        for (;;) {
            sleep_for(seconds(5));
            (probes.*report)();
        }
    });
}

static void start_watch(const Probes& probes, std::function<void()> watch)
{
    start_thread("Watch", [&probes, watch] {
        probes.wait_for_game();
        watch();
    });
}

static void start_profiler(TimeWindow window)
{
    start_thread("Profiler", [=] {
        sleep_for(seconds(window.delay));
        profile_threads(seconds(window.duration));
    });
}

static void start_gpu_profile(TimeWindow window)
{
    start_thread("GPU Profile", [=] {
        sleep_for(seconds(window.delay));
        Vantor::gpuProfile().start();
        sleep_for(seconds(window.duration));
        std::fputs(gpu_report(Vantor::gpuProfile().stop(), window.duration).c_str(), stdout);
        std::fflush(stdout);
    });
}

static void start_task_dumps(const DiagnosticOptions& options)
{
    using Clock = std::chrono::steady_clock;
    static const Clock::time_point start = Clock::now();
    static TaskDumps& dumps = *new TaskDumps(options);
    rsp_task_dump_hook = [](const miravon::OSTask& task) {
        dumps.before_task(task, std::chrono::duration<f64>(Clock::now() - start).count());
    };
}

void start_diagnostics(const DiagnosticOptions& options, ProbeSources sources)
{
    static const Probes& probes = *new Probes(std::move(sources));
    if (options.stacks) start_periodic_report(probes, &Probes::dump_all_stacks);
    if (options.probes) start_periodic_report(probes, &Probes::print_stats_report);
    for (const u32 address : options.watches) start_watch(probes, [=] { watch_changes(address, probes); });
    if (const auto address = options.hardware_watch) start_watch(probes, [=] { watch_accesses(*address); });
    if (options.profile) start_profiler(*options.profile);
    if (options.gpu_profile) start_gpu_profile(*options.gpu_profile);
    if (options.list_dumps || !options.memory_dumps.times.empty()) start_task_dumps(options);
}

}
