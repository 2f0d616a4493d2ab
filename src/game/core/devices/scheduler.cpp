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

constexpr Ptr<void> stack_end{0x800344E0};
constexpr s32 priority = 12;

constexpr Global<u64> last_retrace_time{0x8002EB80};
constexpr Global<u64> graphics_start_time{0x8002E8E0};  // of the retrace before it

constexpr Global<Ptr<SchedulerTask>> last_sound_task{0x8002AFA0};

constexpr Global<u32> last_picture_change{0x8002AFA8};

extern Routine<void(u32)> scheduler_thread;
extern Routine<void()> scheduler_handle_retrace, scheduler_dispatch_tasks, scheduler_handle_rsp_done, scheduler_handle_rdp_done;

static Message message_for(Interrupt interrupt) { return Message(u32(interrupt)); }

static bool picture_may_change() { return pacing->retraces - last_picture_change >= retraces_per_picture(); }

static void show(Ptr<void> picture)
{
    last_picture_change = pacing->retraces;
    waiting_picture = nullptr;
    osViSwapBuffer(picture);
    apply_pending_video_mode();
}

static void append(Ptr<SchedulerTask>& first, SchedulerTask& task)
{
    Ptr<SchedulerTask>* place = &first;
    while (*place) place = &(*place)->next;
    *place = address_of(task);
    task.next = nullptr;
    task.needs = task.flags & (signal_processor | display_processor);
}

static Ptr<SchedulerTask> take_first(Ptr<SchedulerTask>& first)
{
    const Ptr<SchedulerTask> task = first;
    first = task->next;
    return task;
}

// A new picture would be drawn where the last but one is still shown.
static bool picture_is_free()
{
    if (waiting_picture && !picture_may_change()) return false;
    return pacing->lag_is_reduced || osViGetNextFramebuffer() == osViGetCurrentFramebuffer();
}

static void start(SchedulerTask& task)
{
    dravik::rsp_task_dump_hook(task.task);
    osSpTaskStartGo(address_of(task.task));
}

// Sound goes first. It needs the signal processor alone, graphics both.
static void start_next_task()
{
    if (scheduler->signal_task) return;
    if (scheduler->sound_tasks) {
        scheduler->signal_task = last_sound_task = take_first(scheduler->sound_tasks);
        start(*scheduler->signal_task);
    } else if (scheduler->graphics_tasks && !scheduler->display_task && picture_is_free()) {
        scheduler->signal_task = scheduler->display_task = take_first(scheduler->graphics_tasks);
        graphics_start_time = last_retrace_time;
        start(*scheduler->signal_task);
    }
}

static void report(const SchedulerTask& task)
{
    send(*task.done_queue, task.done_message);
    if (task.task.type != graphics_task) return;

    gfx_tasks_in_flight -= 1;
    if ((task.flags & shows_picture) != shows_picture) return;
    if (picture_may_change()) show(task.picture);
    else waiting_picture = task.picture;
}

static void finish_part(Ptr<SchedulerTask>& running, u32 part)
{
    const Ptr<SchedulerTask> task = std::exchange(running, nullptr);
    if (!task) return;
    task->needs &= ~part;
    if (!task->needs) report(*task);
    start_next_task();
}

GAME_ROUTINE(0x80000450, void, scheduler_create, a3)(u8 video_mode)
{
    gfx_tasks_in_flight = 0;
    retrace_count = 0;
    scheduler->clients = nullptr;
    scheduler->sound_tasks = scheduler->graphics_tasks = scheduler->signal_task = scheduler->display_task = nullptr;
    scheduler->retrace.type = MessageType::Retrace;
    scheduler->reset.type = MessageType::Reset;
    create_queue(scheduler->interrupts, address_of(scheduler->interrupt_slots), 8);
    create_queue(scheduler->commands, address_of(scheduler->command_slots), 8);

    osViSetMode(address_of(video_modes[video_mode]));
    osViBlack(1);
    const auto interrupts = address_of(scheduler->interrupts);
    osSetEventMesg(OSEvent::SignalProcessor, interrupts, message_for(Interrupt::SignalProcessor));
    osSetEventMesg(OSEvent::DisplayProcessor, interrupts, message_for(Interrupt::DisplayProcessor));
    osViSetEvent(interrupts, message_for(Interrupt::Retrace), 1);

    osCreateThread(scheduler->thread, 4, scheduler_thread, 0, stack_end.address, priority);
    osStartThread(scheduler->thread);
}

GAME_ROUTINE(0x800005D4, void, scheduler_add_client, a1, a2)(SchedulerClient& client, MessageQueue& queue)
{
    client = {scheduler->clients, address_of(queue)};
    scheduler->clients = address_of(client);
}

GAME_ROUTINE(0x8000063C, void, scheduler_thread)(u32)
{
    for (;;) {
        const u32 message = receive(scheduler->interrupts).address;
        dravik::scheduler_message_hook(message);
        switch (Interrupt(message)) {
        case Interrupt::Retrace:
            last_retrace_time = osGetTime();
            scheduler_handle_retrace();
            scheduler_dispatch_tasks();
            break;
        case Interrupt::SignalProcessor: scheduler_handle_rsp_done(); break;
        case Interrupt::DisplayProcessor:
            last_graphics_time = u32(osGetTime() - graphics_start_time);
            scheduler_handle_rdp_done();
            break;
        case Interrupt::Reset:
            for (auto client = scheduler->clients; client; client = client->next)
                osJamMesg(client->queue, address_of(scheduler->reset), 1);
            break;
        case Interrupt::Request: scheduler_dispatch_tasks(); break;
        }
    }
}

// The game's threads hear of each tick of its clock, and the main thread of all retraces.
GAME_ROUTINE(0x80000880, void, scheduler_handle_retrace)()
{
    count_retrace();
    const bool ticks = clock_ticks();
    if (ticks) retrace_count += 1;
    if (waiting_picture && picture_may_change()) show(waiting_picture);
    for (auto client = scheduler->clients; client; client = client->next)
        if (ticks || client->queue == address_of(main_queue)) try_send(*client->queue, address_of(scheduler->retrace));
}

GAME_ROUTINE(0x80000780, void, scheduler_dispatch_tasks)()
{
    while (const auto command = try_receive(scheduler->commands)) {
        SchedulerTask& task = *command->as<SchedulerTask>();
        append(task.task.type == graphics_task ? scheduler->graphics_tasks : scheduler->sound_tasks, task);
    }
    start_next_task();
}

GAME_ROUTINE(0x80000950, void, scheduler_handle_rsp_done)() { finish_part(scheduler->signal_task, signal_processor); }
GAME_ROUTINE(0x80000ACC, void, scheduler_handle_rdp_done)() { finish_part(scheduler->display_task, display_processor); }

void submit_task(SchedulerTask& task, bool at_once)
{
    send(scheduler->commands, address_of(task));
    if (at_once) send(scheduler->interrupts, message_for(Interrupt::Request));
}

bool sound_task_runs() { return last_sound_task && last_sound_task == Ptr<SchedulerTask>(scheduler->signal_task); }

}
