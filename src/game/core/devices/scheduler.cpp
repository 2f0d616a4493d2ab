#include "game/core/devices/scheduler.h"

#include "game/core/clock.h"
#include "game/core/devices/screen.h"
#include "game/hooks.h"
#include "os/timers.h"

#include <algorithm>

namespace game {

namespace {

// What reaches the scheduler. The numbers are messages.
enum class Interrupt : u32 { Retrace = 666, SignalProcessor, DisplayProcessor, Reset, Request };

}

constexpr Global<u64> last_retrace_time{0x8002EB80};
constexpr Global<u64> graphics_start_time{0x8002E8E0};  // of the retrace before it
constexpr Global<u64> sound_start_time{0x8002EB78};

constexpr Global<Ptr<SchedulerTask>> last_started_sound{0x8002AFA0};

constexpr Global<u32> last_picture_change{0x8002AFA8};

extern Routine<void(u32)> scheduler_thread;
extern Routine<void(Scheduler&)> scheduler_handle_retrace, scheduler_dispatch_tasks, scheduler_handle_rsp_done,
    scheduler_handle_rdp_done, scheduler_yield_gfx;
extern Routine<void(Scheduler& record, SchedulerTask& task)> scheduler_append_task;
extern Routine<Ptr<SchedulerTask>(Scheduler& record, Ptr<SchedulerTask> task)> scheduler_task_ready;
extern Routine<bool(Scheduler& record, SchedulerTask& task)> scheduler_task_complete;
extern Routine<u32(Scheduler& record, Ptr<SchedulerTask>& signal, Ptr<SchedulerTask>& display, u32 free)> scheduler_pick_tasks;
extern Routine<void(Scheduler& record, Ptr<SchedulerTask> signal, Ptr<SchedulerTask> display)> scheduler_start_rsp_task;

static Message message_for(Interrupt interrupt) { return Message(u32(interrupt)); }

static bool picture_may_change() { return pacing->retraces - last_picture_change >= retraces_per_picture(); }

static void show(Ptr<void> picture)
{
    last_picture_change = pacing->retraces;
    waiting_picture = nullptr;
    osViSwapBuffer(picture);
    apply_pending_video_mode();
}

static Ptr<SchedulerTask> take_first(Ptr<SchedulerTask>& first, Ptr<SchedulerTask>& last)
{
    const Ptr<SchedulerTask> task = first;
    first = task->next;
    if (!first) last = nullptr;
    return task;
}

static bool has_halves(const SchedulerTask& task)
{
    return task.flags & signal_processor && (task.flags & (both_processors | list_through_memory)) != both_processors;
}

GAME_ROUTINE(0x80000D6C, void, scheduler_append_task)(Scheduler& record, SchedulerTask& task)
{
    const bool is_sound = task.task.type == audio_task;
    Ptr<SchedulerTask>& last = is_sound ? record.last_sound_task : record.last_graphics_task;
    if (last) last->next = address_of(task);
    else (is_sound ? record.sound_tasks : record.graphics_tasks) = address_of(task);
    last = address_of(task);
    if (is_sound) record.sound_is_pending = 1;
    task.next = nullptr;
    task.state = is_sound || has_halves(task) ? task.flags & both_processors : both_processors;
}

// A new picture would be drawn where the last but one is still shown.
GAME_ROUTINE(0x80000BA4, Ptr<SchedulerTask>, scheduler_task_ready)(Scheduler&, Ptr<SchedulerTask> task)
{
    if (waiting_picture && !picture_may_change()) return nullptr;
    return pacing->lag_is_reduced || osViGetNextFramebuffer() == osViGetCurrentFramebuffer() ? task : nullptr;
}

// Sound goes first. What remains free may be of use to the next task.
GAME_ROUTINE(0x80000FE8, u32, scheduler_pick_tasks)
(Scheduler& record, Ptr<SchedulerTask>& signal, Ptr<SchedulerTask>& display, u32 free)
{
    u32 still_free = free;
    if (record.sound_is_pending && free & signal_processor) {
        signal = take_first(record.sound_tasks, record.last_sound_task);
        record.sound_is_pending = bool(record.sound_tasks);
        still_free &= ~signal_processor;
    } else if (const auto task = scheduler_task_ready(record, record.graphics_tasks)) {
        const u32 needed = !has_halves(*task)               ? both_processors
                           : task->state & signal_processor ? signal_processor
                                                            : display_processor;
        if ((free & needed) != needed) return free;
        const bool has_another_half = needed == signal_processor && task->state & display_processor;
        if (!has_another_half) take_first(record.graphics_tasks, record.last_graphics_task);
        if (needed & signal_processor) signal = task;
        if (needed & display_processor) display = task;
        still_free &= ~needed;
    }
    return still_free == free ? free : scheduler_pick_tasks(record, signal, display, still_free);
}

GAME_ROUTINE(0x80000E20, void, scheduler_start_rsp_task)
(Scheduler& record, Ptr<SchedulerTask> signal, Ptr<SchedulerTask> display)
{
    if (signal) {
        if (signal->task.type == audio_task) {
            sound_start_time = osGetTime();
            last_started_sound = signal;
        } else {
            graphics_start_time = last_retrace_time;
            record.undrawn_lists += 1;
        }
        signal->state &= ~yield_requested;
        record.signal_task = signal;
        dravik::rsp_task_dump_hook(signal->task);
        osSpTaskStartGo(address_of(signal->task));
    }
    if (display) {
        record.display_task = display;
        record.undrawn_lists_to_finish = record.undrawn_lists;
    }
}

GAME_ROUTINE(0x80000C54, bool, scheduler_task_complete)(Scheduler&, SchedulerTask& task)
{
    if (task.state & both_processors) return false;
    send(*task.done_queue, task.done_message);
    if (task.task.type != graphics_task) return true;

    gfx_tasks_in_flight -= 1;
    if ((task.flags & shows_picture) != shows_picture) return true;
    if (picture_may_change()) show(task.picture);
    else waiting_picture = task.picture;
    return true;
}

static void finish_part(Scheduler& record, Ptr<SchedulerTask>& running, u32 part)
{
    const Ptr<SchedulerTask> task = std::exchange(running, nullptr);
    if (!task) return;
    task->state &= ~part;
    scheduler_task_complete(record, *task);
}

// The renderer draws a list as soon as the signal processor has it. So a second half may be done before its turn comes.
static void start_next_tasks(Scheduler& record)
{
    bool is_drawn = false;
    do {
        Ptr<SchedulerTask> signal, display;
        const u32 free = (record.signal_task ? 0 : signal_processor) | (record.display_task ? 0 : display_processor);
        if (scheduler_pick_tasks(record, signal, display, free) != free) scheduler_start_rsp_task(record, signal, display);
        is_drawn = record.display_task && !record.undrawn_lists_to_finish;
        if (is_drawn) finish_part(record, record.display_task, display_processor);
    } while (is_drawn);
}

GAME_ROUTINE(0x80000450, void, scheduler_create)
(Scheduler& record, Ptr<void> stack_end, s32 priority, u8 video_mode, u8 retraces_per_message)
{
    gfx_tasks_in_flight = 0;
    record.ticks = record.undrawn_lists = record.undrawn_lists_to_finish = 0;
    record.clients = nullptr;
    record.sound_tasks = record.last_sound_task = record.graphics_tasks = record.last_graphics_task = nullptr;
    record.signal_task = record.display_task = nullptr;
    record.retrace.type = MessageType::Retrace;
    record.reset.type = MessageType::Reset;
    create_queue(record.interrupts, address_of(record.interrupt_slots), 8);
    create_queue(record.commands, address_of(record.command_slots), 8);

    osViSetMode(address_of(video_modes[video_mode]));
    osViBlack(1);
    const auto interrupts = address_of(record.interrupts);
    osSetEventMesg(OSEvent::SignalProcessor, interrupts, message_for(Interrupt::SignalProcessor));
    osSetEventMesg(OSEvent::DisplayProcessor, interrupts, message_for(Interrupt::DisplayProcessor));
    osSetEventMesg(OSEvent::Reset, interrupts, message_for(Interrupt::Reset));
    osSetEventMesg(OSEvent::Software, interrupts, message_for(Interrupt::Request));
    osViSetEvent(interrupts, message_for(Interrupt::Retrace), retraces_per_message);

    osCreateThread(record.thread, 4, scheduler_thread, address_of(record).address, stack_end.address, priority);
    osStartThread(record.thread);
}

GAME_ROUTINE(0x800005D4, void, scheduler_add_client)(Scheduler& record, SchedulerClient& client, MessageQueue& queue)
{
    client = {record.clients, address_of(queue)};
    record.clients = address_of(client);
}

GAME_ROUTINE(0x8000063C, void, scheduler_thread)(u32 argument)
{
    Scheduler& record = *Ptr<Scheduler>(argument);
    for (;;) {
        const u32 message = receive(record.interrupts).address;
        dravik::scheduler_message_hook(message);
        switch (Interrupt(message)) {
        case Interrupt::Retrace:
            last_retrace_time = osGetTime();
            scheduler_handle_retrace(record);
            scheduler_dispatch_tasks(record);
            break;
        case Interrupt::SignalProcessor: scheduler_handle_rsp_done(record); break;
        case Interrupt::DisplayProcessor:
            last_graphics_time = u32(osGetTime() - graphics_start_time);
            scheduler_handle_rdp_done(record);
            break;
        case Interrupt::Reset:
            for (auto client = record.clients; client; client = client->next)
                osJamMesg(client->queue, address_of(record.reset), 1);
            break;
        case Interrupt::Request: scheduler_dispatch_tasks(record); break;
        }
    }
}

// The game's threads hear of each tick of its clock, and the main thread of all retraces.
GAME_ROUTINE(0x80000880, void, scheduler_handle_retrace)(Scheduler& record)
{
    count_retrace();
    const bool ticks = clock_ticks();
    if (ticks) record.ticks += 1;
    if (waiting_picture && picture_may_change()) show(waiting_picture);
    for (auto client = record.clients; client; client = client->next)
        if (ticks || client->queue == address_of(main_queue)) try_send(*client->queue, address_of(record.retrace));
}

// The renderer gets a display list whole, so it never stops for sound. That starts as soon as the signal processor is free.
GAME_ROUTINE(0x80000F88, void, scheduler_yield_gfx)(Scheduler& record)
{
    if (record.signal_task && record.signal_task->task.type == graphics_task) record.signal_task->state |= yield_requested;
}

GAME_ROUTINE(0x80000780, void, scheduler_dispatch_tasks)(Scheduler& record)
{
    while (const auto command = try_receive(record.commands)) scheduler_append_task(record, *command->as<SchedulerTask>());
    if (record.sound_is_pending && record.signal_task) scheduler_yield_gfx(record);
    else start_next_tasks(record);
}

GAME_ROUTINE(0x80000950, void, scheduler_handle_rsp_done)(Scheduler& record)
{
    finish_part(record, record.signal_task, signal_processor);
    start_next_tasks(record);
}

// Lists are drawn in the order in which they started.
GAME_ROUTINE(0x80000ACC, void, scheduler_handle_rdp_done)(Scheduler& record)
{
    if (record.undrawn_lists) record.undrawn_lists -= 1;
    if (record.undrawn_lists_to_finish) record.undrawn_lists_to_finish -= 1;
    if (!record.undrawn_lists_to_finish) finish_part(record, record.display_task, display_processor);
    start_next_tasks(record);
}

void submit_task(SchedulerTask& task, bool at_once)
{
    send(scheduler->commands, address_of(task));
    if (at_once) send(scheduler->interrupts, message_for(Interrupt::Request));
}

bool sound_task_runs() { return last_started_sound && last_started_sound == Ptr<SchedulerTask>(scheduler->signal_task); }

}
