/*
 * Drives the scheduler's interrupt routines by hand and compares what it does with an expected
 * line of text. A case is a string of steps: run() resets the shared state, then turns each
 * character into a submitted task, a retrace, a request to start or the end of a processor's work.
 * Models stand in for the console's routines that start a task and show a picture, and they write
 * to one shared trace, as does the loop that empties the done queue. The order of words in the
 * trace is therefore the order of events under test.
 */
#include "game/core/clock.h"
#include "game/core/devices/scheduler.h"
#include "game/core/devices/screen.h"
#include "game/hooks.h"
#include "tests/game/game.h"

#include <list>

using namespace game;

namespace game {

extern Routine<void(Scheduler&)> scheduler_handle_retrace, scheduler_dispatch_tasks, scheduler_handle_rsp_done,
    scheduler_handle_rdp_done;

}

// A variable that its file keeps to itself.
const Global<u32> last_picture_change{0x8002AFA8};

static std::string trace;
static Ptr<void> current_picture, next_picture;

namespace scheduler_models {

using namespace game;
constexpr Section section = Section::Added;

// Tasks and their pictures are named by a letter.
static void note(const char* event, u32 name) { trace += event + std::string(1, char(name)) + ' '; }

extern decltype(osSpTaskStartGo) start_task;
extern decltype(osViSwapBuffer) swap_buffer;
extern decltype(osViGetCurrentFramebuffer) get_current, get_next;
GAME_ROUTINE(0x80900600, void, start_task)(Ptr<OSTask> task) { note("start ", task->data_size); }
// A swap doesn't show the picture at once: it is kept as the next one, and run() makes it the
// current one at the following "|". The address is the task's letter, not a place in memory, so it
// must not be read through.
GAME_ROUTINE(0x80900604, void, swap_buffer)(Ptr<void> picture)
{
    next_picture = picture;
    note("show ", picture.address);
}
GAME_ROUTINE(0x80900608, Ptr<void>, get_current)() { return current_picture; }
GAME_ROUTINE(0x8090060C, Ptr<void>, get_next)() { return next_picture; }

}

namespace {

// Its thread doesn't run: the test hands it each interrupt.
class SchedulerSteps : public Game {
    const Global<MessageQueue> done{free_memory + 0x40000};
    std::list<Instead> no_thread;

    // The character serves as index, data size, picture address and done message, which is how the
    // models and run() can name the task later. A name used twice in one case would reuse the same
    // SchedulerTask.
    void submit(char name)
    {
        const bool graphics = name < 'a';
        // A digit is taken as the processor flags themselves, so '6' gives 6 and '0' gives none.
        // Digits and capitals both lie below 'a' and so count as graphics.
        const u32 kind = name <= '9' ? u32(name - '0') : signal_processor | (graphics ? display_processor : 0);
        SchedulerTask& task = Ptr<SchedulerTask>(free_memory + 0x50000)[name];
        task.flags = kind | (graphics ? shows_picture : 0);
        task.picture = Ptr<void>(u32(name));
        task.task.type = graphics ? graphics_task : 2;
        task.task.data_size = u32(name);
        task.done_queue = address_of(done);
        task.done_message = Message(u32(name));
        submit_task(task, false);
    }

protected:
    void SetUp() override
    {
        Game::SetUp();
        for (const RoutineBase* routine : std::initializer_list<const RoutineBase*>{&osCreateThread, &osStartThread})
            no_thread.emplace_back(*routine, [](u8*, zarn_context*) {});
        model(osSpTaskStartGo, scheduler_models::start_task);
        model(osViSwapBuffer, scheduler_models::swap_buffer);
        model(osViGetCurrentFramebuffer, scheduler_models::get_current);
        model(osViGetNextFramebuffer, scheduler_models::get_next);
    }

    // Capitals submit graphics tasks, digits those of other kinds, small letters sound tasks. "|" is a retrace, "+" asks for a
    // start at once, "." is the end of the signal processor's part and ":" of the display processor's.
    std::string run(const std::string& steps)
    {
        // One test calls run() many times, so the pictures, queue, scheduler, retrace counters and
        // trace all start afresh here; otherwise a case would depend on the one before.
        current_picture = next_picture = nullptr;
        create_queue(done, Ptr<Message>(free_memory + 0x41000), 100);
        scheduler_create(scheduler, nullptr, 12, 0, 1);
        waiting_picture = nullptr;
        last_picture_change = pacing->retraces = 0;
        trace.clear();
        for (const char step : steps) {
            if (step == '|') {
                current_picture = next_picture;
                scheduler_handle_retrace(scheduler);
                scheduler_dispatch_tasks(scheduler);
            } else if (step == '+') scheduler_dispatch_tasks(scheduler);
            else if (step == '.') scheduler_handle_rsp_done(scheduler);
            else if (step == ':') scheduler_handle_rdp_done(scheduler);
            else submit(step);
            while (const auto message = try_receive(done)) scheduler_models::note("done ", message->address);
        }
        return trace;
    }
};

}

TEST_F(SchedulerSteps, TasksTakeTurns)
{
    // In "||As|." the sound task starts first although A was submitted before it, and A follows at
    // the "." that ends s. "done s" comes after "start A" because the done queue is read once the
    // whole step is over. At a frame rate of 60, "||AB|.:|.:" shows B without the further retrace
    // that it needs at 30.
    const struct {
        const char *steps, *trace;
        u32 frame_rate = 30;
        bool reduced_lag = false;
    } cases[] = {
        {"||As|.", "start s start A done s "},
        {"||st|..", "start s start t done s done t "},
        {"||AB|.:", "start A show A done A "},
        {"||AB|s.:", "start A show A done A "},
        {"||AB|s+.:", "start A start s show A done A "},
        {"||AB|.:|.:", "start A show A done A start B done B "},
        {"||AB|.:|.:|", "start A show A done A start B done B show B "},
        {"||AB|.:|.:", "start A show A done A start B show B done B ", 60},
        {"||AB|.:", "start A show A start B done A ", 60, true},
        {"||AB|.:.:", "start A show A start B done A done B ", 60, true},
        {"||0|.:", "start 0 show 0 done 0 "},
        {"||2|.:", "start 2 show 2 done 2 "},
        {"||6A|.|.:", "start 6 show 6 done 6 start A "},
        {"||6A|.|.::", "start 6 show 6 done 6 start A done A "},
        {"||A7|..:", "start A start 7 show A done A "},
        {"||A7|..:|:", "start A start 7 show A done A done 7 "},
        {"||A7|..::|", "start A start 7 show A done A done 7 "},
    };
    // The hooks are lambdas without captures, so the values they return must be static.
    static u32 frame_rate;
    static bool reduced_lag;
    dravik::frame_rate_hook = [] { return frame_rate; };
    dravik::reduced_input_lag_hook = [] { return reduced_lag; };
    for (const auto& expected : cases) {
        frame_rate = expected.frame_rate;
        reduced_lag = expected.reduced_lag;
        EXPECT_EQ(run(expected.steps), expected.trace) << expected.steps;
    }
    // The hooks outlive this test, so they are left with fixed values and not with those of the
    // last case.
    dravik::frame_rate_hook = [] { return 30u; };
    dravik::reduced_input_lag_hook = [] { return false; };
}
