#include "diagnostics/probes.h"

#include "base/log.h"
#include "diagnostics/crash.h"
#include "diagnostics/peek.h"
#include "diagnostics/symbols.h"
#include "diagnostics/threads.h"
#include "game/hooks.h"

#include <thread>

namespace dravik {

using namespace miravon;
using namespace std::chrono_literals;

// Retrace, signal processor, display processor, reset, and a request for a task.
constexpr u32 first_scheduler_message = 666;
static std::atomic<u32> scheduler_messages[5];
static std::atomic<bool> game_runs;

// The report shows these as they lie in memory, whether the code that keeps them is ours or the cartridge's.
constexpr u32 scheduler_tasks = 0x8002EB48, interrupt_queue = 0x8002E928, command_queue = 0x8002E960;
constexpr u32 pak_enable = 0x8011EAE0, pak_status = 0x80149442, first_pak_port = 0x80144030;

static void probe_record_sched_message(u32 message)
{
    game_runs = true;
    if (const u32 kind = message - first_scheduler_message; kind < std::size(scheduler_messages)) ++scheduler_messages[kind];
}

Probes::Probes(ProbeSources sources) : sources(std::move(sources)) { scheduler_message_hook = probe_record_sched_message; }

void Probes::wait_for_game() const
{
    while (!game_runs) std::this_thread::sleep_for(10ms);
}

template <class T> static std::string listed(const char* format, u32 address, u32 count)
{
    std::string text;
    for (u32 i = 0; i < count; ++i) {
        char value[16];
        std::snprintf(value, sizeof value, format, peek_at<T>(address + i * u32(sizeof(T))));
        text += value;
    }
    return text;
}

static void print_game_state()
{
    const MessageQueue &interrupts = *Ptr<MessageQueue>(interrupt_queue), &commands = *Ptr<MessageQueue>(command_queue);
    base::log("  sc+260..284:%s", listed<u32>(" %08X", scheduler_tasks, 10).c_str());
    base::log("  sc queues (valid/count): +40 %d/%d +78 %d/%d", peek(interrupts.count), peek(interrupts.capacity),
              peek(commands.count), peek(commands.capacity));
    base::log("  pak: enable %d status %02X flags%s +74 %d", peek_at<s8>(pak_enable), peek_at<u8>(pak_status),
              listed<s8>(" %d", first_pak_port, 12).c_str(), peek_at<s32>(first_pak_port + 0x74));
}

void Probes::print_stats_report() const
{
    const auto& [retrace, signal_processor, display_processor, reset, request] = scheduler_messages;
    sources.print_sound_report();
    base::log("  sched msgs: retrace %u rsp %u rdp %u nmi %u audio %u", retrace.load(), signal_processor.load(),
              display_processor.load(), reset.load(), request.load());
    base::log("  input reads: %lu", sources.controller_reads.load());
    base::log("  music ticks: %u, %u skipped behind a queued retrace; most sound commands in flight: %u of 128",
              sources.music.ticks.load(), sources.music.skipped.load(), sources.music.most_commands.exchange(0));
    if (game_runs) print_game_state();
}

static std::string describe(const OSThread& thread)
{
    constexpr const char* states[] = {"stopped", "queued", "running", "blocked"};
    const auto state = std::size_t(peek(thread.state));
    return " [id " + std::to_string(peek(thread.id)) + " pri " + std::to_string(peek(thread.priority)) + " " +
           (state < std::size(states) ? states[state] : "?") +
           (peek(thread.queue.address) == run_queue.address ? " in run queue]" : "]");
}

void Probes::dump_all_stacks() const
{
    const std::lock_guard lock(report_mutex());
    base::log("[stacks]");
    for (const int thread : other_threads())
        if (const auto sample = sample_thread(thread))
            base::log("  %5d:%s%s", thread, sample->game_thread ? describe(*sample->game_thread).c_str() : "",
                      game_functions_of(sample->stack).c_str());
    print_stats_report();
}

}
