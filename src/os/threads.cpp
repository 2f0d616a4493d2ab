#include "os/threads.h"

#include "base/errors.h"
#include "base/log.h"
#include "base/mailbox.h"
#include "base/semaphore.h"
#include "base/threads.h"
#include "guest/control_registers.h"
#include "os/interruption.h"
#include "os/live_records.h"
#include "os/messages.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <map>
#include <mutex>
#include <optional>
#include <thread>
#include <variant>
#include <vector>

namespace miravon {

using namespace std::chrono_literals;

// How often a thread that makes no calls is interrupted. Higher ones run then, as on the console.
constexpr auto time_between_interruptions = 2ms;

// After so many interruptions in a row a thread has done more than any code of the console does at a time. It may wait for any
// other, and goes behind all but the one that idles. Sooner, a lower one could meet its work half done.
constexpr u32 patience = 25;
constexpr s32 lowest_priority = 1;

// After a second without a call a thread is logged, and one in a mod's code counts as hanging. That one gets no such time again, or
// each loop that waits would cost a second.
constexpr u32 interruptions_of_a_second = 1s / time_between_interruptions;

// But others may wait for that thread as well. So all that went there return once those before them have had some time, counted
// from their first call or interruption: the PC may have been late to wake them.
constexpr auto time_before_return = 2ms;

namespace {

// The PC's thread behind a game thread. It is parked on its semaphore whenever it doesn't have the processor.
struct Companion {
    const u32 number;
    const Ptr<OSThread> record;
    base::Semaphore resumed;
    std::atomic<bool> ended = false;  // shall unwind as soon as it wakes
    bool finished = false;            // can be joined
    bool yields = false;              // waits in yield_hook
    u64 last_look = 0;                // at what it waits for there, counted over all threads
    u32 interruptions = 0;            // since its last call
    u32 spared_interruptions = 0;     // the same, in mods
    bool has_hung = false;            // there
    u32 interrupt_mask = ~0u;
    std::thread host;

    Companion(u32 number, OSThread& thread) : number(number), record(address_of(thread)) {}
    void end()
    {
        ended = true;
        resumed.release();
    }
};

// The numbers of companions stand in game memory, where a mod may write anything, so the PC's pointers stay here, and a thread
// whose record has a wrong number never runs again. Only the thread that has the processor adds and finds; the lock is for those
// that end beside it, and for who ends them all.
class Companions {
    std::map<u32, Companion> all;
    u32 last_number = 0;
    bool are_ending = false;
    std::mutex mutex;
    std::condition_variable changed;

    void join_finished()
    {
        for (auto entry = all.begin(); entry != all.end();) {
            const auto next = std::next(entry);
            if (entry->second.finished) {
                entry->second.host.join();
                all.erase(entry);
            }
            entry = next;
        }
    }

public:
    void add(OSThread& thread, const auto& run)
    {
        const std::lock_guard lock(mutex);
        join_finished();
        thread.companion = ++last_number;
        Companion& companion = all.try_emplace(last_number, last_number, thread).first->second;
        companion.host = std::thread(run, std::ref(companion));
        if (are_ending) companion.end();
    }

    Companion* find(const OSThread& thread)
    {
        const auto found = all.find(thread.companion);
        return found != all.end() && found->second.record == address_of(thread) ? &found->second : nullptr;
    }

    void finish(Companion& companion)
    {
        const std::lock_guard lock(mutex);
        companion.finished = true;
        changed.notify_all();
    }

    void end_all()
    {
        const std::lock_guard lock(mutex);
        are_ending = true;
        for (auto& [number, companion] : all) companion.end();
    }

    bool join_all(std::chrono::milliseconds limit)
    {
        std::unique_lock lock(mutex);
        const auto finished = [this] { return std::ranges::all_of(all, [](auto& entry) { return entry.second.finished; }); };
        if (!changed.wait_for(lock, limit, finished)) return false;
        join_finished();
        are_ending = false;
        return true;
    }
};

// Interrupts threads that make no calls.
class CallWatch {
    std::atomic<bool> called = true;
    base::Mailbox<std::monostate> end;
    std::thread host{[this] { run(); }};

    void run()
    {
        base::name_thread("Call Watch");
        while (!end.is_closed()) {
            if (!called.exchange(false)) interruption() = true;
            end.pop_until(std::chrono::steady_clock::now() + time_between_interruptions);
        }
    }

public:
    void note_call() { called.store(true, std::memory_order_relaxed); }
    ~CallWatch()
    {
        end.close();
        host.join();
    }
};

}

// Never destroyed: game threads that don't end in time use them until the process is gone.
static Companions& companions = *new Companions;
static std::unique_ptr<CallWatch>& call_watch = *new std::unique_ptr<CallWatch>;
static Ptr<OSThread> first_ready;
static auto& behind = *new std::vector<Ptr<OSThread>>;  // have gone behind the other ready ones
static std::optional<std::chrono::steady_clock::time_point> return_time;

static thread_local Companion* this_companion = nullptr;
static thread_local bool may_use_queues = false;

Ptr<OSThread> this_thread() { return this_companion ? this_companion->record : nullptr; }
bool is_game_thread() { return may_use_queues; }
void mark_init_thread() { may_use_queues = true; }

static OSThread& this_or(Ptr<OSThread> thread) { return thread ? *thread : *this_thread(); }

static Ptr<OSThread>& first_of(ThreadQueue queue) { return queue == run_queue ? first_ready : *queue; }

static bool is_behind(const OSThread& thread) { return std::ranges::find(behind, address_of(thread)) != behind.end(); }

// By which it stands among the ready ones.
static s32 rank_of(const OSThread& thread) { return is_behind(thread) ? lowest_priority : thread.priority; }

void thread_queue_insert(ThreadQueue queue, OSThread& thread)
{
    const auto added = address_of(thread);
    for (auto other = first_of(queue); other; other = other->next) {
        if (other != added) continue;
        static std::atomic<bool> reported = false;
        if (!reported.exchange(true)) base::log("miravon: thread %d was put in a queue it was in already", thread.id);
        return;
    }
    Ptr<OSThread>* place = &first_of(queue);
    const s32 rank = is_behind(thread) ? lowest_priority - 1 : thread.priority;  // behind its equals, too
    while (*place && rank_of(**place) > rank) place = &(*place)->next;
    thread.next = *place;
    thread.queue = queue;
    *place = added;
}

Ptr<OSThread> thread_queue_pop(ThreadQueue queue)
{
    const auto thread = first_of(queue);
    first_of(queue) = thread->next;
    thread->queue = nullptr;
    return thread;
}

bool thread_queue_remove(ThreadQueue queue, OSThread& thread)
{
    if (!queue) return false;
    Ptr<OSThread>* place = &first_of(queue);
    while (*place && *place != address_of(thread)) place = &(*place)->next;
    if (!*place) return false;
    *place = thread.next;
    thread.next = nullptr;
    return true;
}

static void wait_for_resumed()
{
    this_companion->resumed.acquire();
    if (this_companion->ended) throw thread_terminated();
}

static Companion& next_ready()
{
    while (first_ready)
        if (Companion* const next = companions.find(*thread_queue_pop(run_queue))) return *next;
    base::fail("No threads left to run!");
}

bool has_ready_threads() { return bool(first_ready); }

void schedule_thread(OSThread& thread)
{
    thread_queue_insert(run_queue, thread);
    thread.state = ThreadState::Queued;
}

static void hand_over_to(Companion& next)
{
    next.resumed.release();
    wait_for_resumed();
}

static void run_next_thread()
{
    if (this_companion->ended) throw thread_terminated();  // the ready ones may be gone by now
    hand_over_to(next_ready());
}

void wait_in_queue(ThreadQueue queue)
{
    if (!this_companion) base::fail("Only the game's threads can wait for each other");
    thread_queue_insert(queue, this_or(nullptr));
    run_next_thread();
}

static void return_from_behind()
{
    if (behind.empty()) return;
    const auto now = std::chrono::steady_clock::now();
    if (!return_time) return_time = now + time_before_return;
    if (now < *return_time) return;
    for (const auto thread : std::exchange(behind, {}))
        if (thread_queue_remove(run_queue, *thread)) thread_queue_insert(run_queue, *thread);
}

static void let_higher_ones_run()
{
    if (this_companion->ended) throw thread_terminated();
    return_from_behind();
    OSThread& self = *this_thread();
    if (!first_ready || rank_of(*first_ready) <= self.priority) return;
    schedule_thread(self);
    run_next_thread();
}

void check_running_queue()
{
    if (!this_companion) return;
    this_companion->interruptions = this_companion->spared_interruptions = 0;
    if (call_watch) call_watch->note_call();
    let_higher_ones_run();
}

static void go_behind()
{
    OSThread& self = *this_thread();
    if (self.priority < lowest_priority) return;
    behind.push_back(address_of(self));
    return_time.reset();
    schedule_thread(self);
    run_next_thread();
    std::erase(behind, address_of(self));
}

static void answer_call_watch()
{
    interruption() = false;
    if (!call_watch) call_watch = std::make_unique<CallWatch>();
    if (this_companion->ended) throw thread_terminated();
}

void interrupt_thread()
{
    if (!this_companion) return;
    answer_call_watch();
    const u32 count = ++this_companion->interruptions;
    if (count == interruptions_of_a_second) base::log("Game thread %d has run for a second without a call", this_thread()->id);
    if (this_companion->interrupt_mask == no_interrupts) return;
    deliver_external_messages();
    let_higher_ones_run();
    if (count >= patience) go_behind();
}

void interrupt_mod()
{
    if (!this_companion) return;
    if (!this_companion->has_hung) {
        answer_call_watch();
        if (++this_companion->spared_interruptions < interruptions_of_a_second) return;
        this_companion->has_hung = true;
        this_companion->interruptions = interruptions_of_a_second - 1;
    }
    interrupt_thread();
}

void yield_hook()
{
    if (!this_companion) return yield_self();
    static u64 looks = 0;
    const u64 look_before = std::exchange(this_companion->last_look, ++looks);

    // Another that yields, too, may look again when it hasn't since: it may have to go on before this one can. One that has would
    // only hand the processor back.
    const auto has_use = [&](const Companion* other) { return other && (!other->yields || other->last_look < look_before); };
    Companion* next = nullptr;
    for (auto ready = first_ready; ready && !has_use(next); ready = ready->next) next = companions.find(*ready);
    if (!has_use(next)) return yield_self();

    thread_queue_remove(run_queue, *next->record);
    next->record->queue = nullptr;
    schedule_thread(*this_thread());
    this_companion->yields = true;
    hand_over_to(*next);
    this_companion->yields = false;
}

static std::atomic<HostFunction*> thread_start = nullptr;
void call_on_thread_start(HostFunction* function) { thread_start = function; }

static void run_entry(Ptr<void(u32)> entry, u32 sp, u32 argument)
{
    Frame registers;
    write(registers, reg::sp, sp);
    write(registers, reg::a0, argument);
    if (HostFunction* const first = thread_start) first(memory, &registers);
    routine_at(entry.address).run(registers);
}

static void run_companion(Companion& companion, s32 id, Ptr<void(u32)> entry, u32 argument)
{
    this_companion = &companion;
    may_use_queues = true;
    write_float_control(0);  // the PC's thread has inherited its creator's rounding
    OSThread& thread = *companion.record;
    base::name_thread("Game Thread " + std::to_string(id));
    try {
        wait_for_resumed();
        run_entry(entry, thread.sp, argument);
    } catch (const thread_terminated&) {}
    if (!companion.ended) {
        if (thread.companion == companion.number) thread.companion = 0;
        next_ready().resumed.release();
    }
    companions.finish(companion);
}

GAME_ROUTINE(0x80006F30, void, osCreateThread)
(OSThread& thread, s32 id, Ptr<void(u32)> entry, u32 argument, u32 sp, s32 priority)
{
    if (!call_watch) interruption() = true;  // so the first loop of translated code starts it
    thread.next = nullptr;
    thread.priority = priority;
    thread.queue = nullptr;
    thread.state = ThreadState::Stopped;
    thread.id = id;
    thread.sp = sp - 16;
    keep_live(address_of(thread), sizeof thread);
    companions.add(thread, [=](Companion& companion) { run_companion(companion, id, entry, argument); });
}

GAME_ROUTINE(0x80007080, void, osStartThread)(OSThread& thread)
{
    if (!this_companion) {
        thread.state = ThreadState::Queued;
        if (Companion* const companion = companions.find(thread)) companion->resumed.release();
        return;
    }
    if (thread.state != ThreadState::Stopped || !thread.companion) return;

    auto ready = address_of(thread);
    if (const ThreadQueue waited_in = thread.queue; waited_in && waited_in != run_queue) {
        thread_queue_insert(waited_in, thread);
        thread.state = ThreadState::Blocked;
        ready = thread_queue_pop(waited_in);
    }
    schedule_thread(*ready);
    check_running_queue();
}

GAME_ROUTINE(0x8000BD90, void, osStopThread)(Ptr<OSThread> thread)
{
    OSThread& stopped = this_or(thread);
    if (address_of(stopped) == this_thread()) {
        stopped.state = ThreadState::Stopped;
        return run_next_thread();
    }
    if (stopped.state == ThreadState::Stopped) return;
    thread_queue_remove(stopped.queue, stopped);
    if (stopped.queue == run_queue) stopped.queue = nullptr;  // a queue for messages is where it goes on waiting
    stopped.state = ThreadState::Stopped;
}

GAME_ROUTINE(0x8000FBA0, void, osDestroyThread)(Ptr<OSThread> thread)
{
    if (!thread || thread == this_thread()) throw thread_terminated();
    if (thread->state != ThreadState::Stopped) thread_queue_remove(thread->queue, *thread);
    if (Companion* companion = companions.find(*thread)) companion->end();
    thread->companion = 0;
    std::erase(behind, thread);
}

GAME_ROUTINE(0x80008380, void, osSetThreadPri)(Ptr<OSThread> thread, s32 priority)
{
    OSThread& changed = this_or(thread);
    if (changed.priority == priority) return;
    changed.priority = priority;
    const ThreadQueue queue = changed.queue;
    if (address_of(changed) != this_thread() && changed.state != ThreadState::Stopped && thread_queue_remove(queue, changed))
        thread_queue_insert(queue, changed);
    check_running_queue();
}

bool stop_threads(std::chrono::milliseconds limit)
{
    companions.end_all();
    enqueue_external_message({});  // wakes the thread that waits for one
    if (!companions.join_all(limit)) return false;
    call_watch.reset();
    first_ready = nullptr;
    behind.clear();
    forget_external_messages();
    return true;
}

GAME_ROUTINE(0x800071D0, u32, set_interrupt_mask)(u32 mask)
{
    return this_companion ? std::exchange(this_companion->interrupt_mask, mask) : mask;
}

GAME_ROUTINE(0x8000C490, s32, osGetThreadPri)(Ptr<OSThread> thread) { return this_or(thread).priority; }
GAME_ROUTINE(0x8000BE50, s32, osGetThreadId)(Ptr<OSThread> thread) { return this_or(thread).id; }

}
