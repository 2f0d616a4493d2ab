// Hands the game's tasks to the signal processor and the display processor, shows the pictures they make, and tells the
// game's threads of each retrace.
#pragma once

#include "game/core/devices/pacing.h"
#include "os/devices.h"
#include "os/threads.h"

namespace game {

// What a message of the game's threads is about. The message is the address of a record that begins with it.
enum class MessageType : s16 { Retrace = 1, TaskDone = 2, Reset = 4, Controllers = 5, FrameReady = 2750, Wake = 2751 };

struct GameMessage {
    Small<MessageType> type;
    GAP(0x02, 0x04)
};

// What a task needs, and in its state what it still needs.
constexpr u32 display_processor = 1, signal_processor = 2;
constexpr u32 both_processors = display_processor | signal_processor;
constexpr u32 yield_requested = 0x10;  // in the state: sound waits for it
constexpr u32 shows_picture = 0x60;    // in the flags: once it is done

// A display list needs both processors at once. With this flag, or without the one for the display processor, it has halves: the
// signal processor may begin while an older list is still drawn.
constexpr u32 list_through_memory = 4;

struct SchedulerTask {
    Ptr<SchedulerTask> next;
    u32 state;
    u32 flags;
    Ptr<void> picture;
    OSTask task;
    Ptr<MessageQueue> done_queue;
    Message done_message;
};
static_assert(sizeof(SchedulerTask) == 0x58);

// A thread that is told of retraces. The record must last as long as the scheduler.
struct SchedulerClient {
    Ptr<SchedulerClient> next;
    Ptr<MessageQueue> queue;
};

struct Scheduler {
    GameMessage retrace;
    Pacing pacing;  // ours, in room that the game left free behind the message's type
    GameMessage reset;
    u32 undrawn_lists;            // ours, too: those that the display processor's event is still to come for,
    u32 undrawn_lists_to_finish;  // and how many of them it takes until display_task is done
    f32 race_step;                // ours, too: by which the picture's race_time is later than that of the last one
    GAP(0x30, 0x40)
    MessageQueue interrupts;
    Message interrupt_slots[8];
    MessageQueue commands;
    Message command_slots[8];
    OSThread thread;
    GAP(0x0DC, 0x260)
    Ptr<SchedulerClient> clients;
    Ptr<SchedulerTask> sound_tasks, graphics_tasks;  // that wait
    Ptr<SchedulerTask> last_sound_task, last_graphics_task;
    Ptr<SchedulerTask> signal_task, display_task;  // that run
    u32 ticks;
    u32 sound_is_pending;
};
static_assert(sizeof(Scheduler) == 0x284);
inline constexpr Global<Scheduler> scheduler{0x8002E8E8};
constexpr u32 scheduler_address = 0x8002E8E8;  // for those that lie in it
inline constexpr Global<Pacing> pacing{scheduler_address + u32(offsetof(Scheduler, pacing))};
inline constexpr Global<Ptr<void>> waiting_picture{0x8002AFA4};  // finished, but its turn has not come

inline constexpr Global<MessageQueue> main_queue{0x8002ECF8};
inline constexpr Global<s16> gfx_tasks_in_flight{0x8002EB70};
inline const Live<u32> last_graphics_time{0x80124F70};  // how long the last picture took, in the processor's ticks

extern Routine<void(Scheduler& scheduler, Ptr<void> stack_end, s32 priority, u8 video_mode, u8 retraces_per_message)>
    scheduler_create;
extern Routine<void(Scheduler& scheduler, SchedulerClient& client, MessageQueue& queue)> scheduler_add_client;

// Tasks start with the next retrace, or at once.
void submit_task(SchedulerTask& task, bool at_once);

// Whether the last sound task that was started still runs.
bool sound_task_runs();

}
