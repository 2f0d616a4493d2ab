/*
 * Runs small game routines on the system's threads and compares the order in which they get their
 * turns with an expected string. The routines and the script add letters to one shared trace,
 * which the script copies when its steps are through. A test lays queues and threads into free
 * guest memory, sets the steps, clears the trace and then runs the script. Afterwards it stops
 * whatever is left, because a late thread would write into the next trace. Further tests sort
 * thread records directly, pass messages round a ring and end threads in various states.
 */
#include "guest/control_registers.h"
#include "os/interruption.h"
#include "tests/system.h"

namespace {

using namespace miravon;
using Threads = System;

std::string trace;   // what the game threads did; only one runs at a time
std::string result;  // the same, when the script was through

// Free memory is shared out by fixed offsets: the queue at the start, its message buffer at 0x20
// and the thread pointers at 0x80. Whatever grows must not run into its neighbour.
const Ptr<MessageQueue> shared_queue{free_memory};
const Ptr<Ptr<OSThread>> threads{free_memory + 0x80};  // by their letters

void note(char what) { trace += what; }
OSThread& thread(char letter) { return *threads[letter - 'A']; }

}

namespace test_threads {

using namespace miravon;
constexpr Section section = Section::Added;
extern Routine<void(u32)> letter, script, never_call;

// Notes its letter, waits for a message, notes it again.
GAME_ROUTINE(0x80900010, void, letter)(u32 name)
{
    // With 'C' as argument and 'x' as message the trace gains C, then x and C. The first letter
    // shows that the thread got a turn, the other two that it was woken.
    note(char(name));
    note(char(receive(*shared_queue).address));
    note(char(name));
}

GAME_ROUTINE(0x809000A0, void, never_call)(u32)
{
    // Adds nothing to the trace, so a thread with this entry can't be mistaken for one that runs
    // letter.
    for (;;) interrupt_thread();
}

static void replace(OSThread& thread, Ptr<void(u32)> entry, u32 argument)
{
    osDestroyThread(address_of(thread));
    // The new thread gets the stack pointer that the record still holds after the destruction. Its
    // priority of 15 is above the script's 10.
    osCreateThread(thread, 1, entry, argument, thread.sp, 15);
    osStartThread(thread);
}

// A plain function pointer, so the lambdas put here can't capture anything; they reach threads and
// queue through the globals. It must be set before a script runs.
static void (*steps)();
GAME_ROUTINE(0x80900020, void, script)(u32)
{
    steps();
    // Copied before finish, since ready threads may still get a turn afterwards: where "1" is
    // expected, B is ready at the end and could add its letter.
    result = trace;
    finish();
}

}

// What a thread of priority 10 does with A and B, of priorities 5 and 10, and C and D, of priorities 15 and 15, all of them
// stopped at first. Capitals are the threads, small letters the messages that they get, digits the script's own steps.
TEST_F(Threads, HandOverInTheConsolesOrder)
{
    using test_threads::letter;
    // In the first case B is ready with the script's own priority of 10, so '1' comes first.
    // Lowering the script to 9 lets B run until it waits for a message, and then '2' follows:
    // "1B2".
    const struct {
        const char* what;
        void (*steps)();
        const char* trace;
    } cases[] = {
        {"an equal does not run until this one waits",
         [] { osStartThread(thread('B')), note('1'), osSetThreadPri(nullptr, 9), note('2'); }, "1B2"},
        {"a higher one runs at once", [] { osStartThread(thread('C')), note('1'); }, "C1"},
        {"a woken one runs when it outranks the sender",
         [] { osStartThread(thread('C')), note('1'), send(*shared_queue, Message('x')), note('2'); }, "C1xC2"},
        {"the last of equals is woken first",
         [] {
             // Both outrank the script, so each runs up to its receive at once. D waited last and
             // gets x, and C gets y.
             osStartThread(thread('C')), osStartThread(thread('D'));
             send(*shared_queue, Message('x')), send(*shared_queue, Message('y'));
         },
         "CDxDyC"},
        {"raising a ready thread hands over",
         [] { osStartThread(thread('A')), note('1'), osSetThreadPri(address_of(thread('A')), 11); }, "1A"},
        {"an unchanged priority changes nothing",
         [] {
             // B is ready throughout. Setting either priority to the 10 that it has already must
             // not count as a reason to hand over.
             osStartThread(thread('B')), osSetThreadPri(nullptr, 10), osSetThreadPri(address_of(thread('B')), 10), note('1');
         },
         "1"},
        {"a stopped thread goes on waiting when it is started again",
         [] {
             // The message stays in the queue while C is stopped, which is why '1' comes before x.
             // The second start lets C take it.
             osStartThread(thread('C')), osStopThread(address_of(thread('C'))), send(*shared_queue, Message('x')), note('1');
             osStartThread(thread('C')), note('2');
         },
         "C1xC2"},
        {"a destroyed thread does nothing more",
         [] {
             // C is destroyed while it waits and D before its first start. Neither the message nor
             // the late start of D may add a letter.
             osStartThread(thread('C')), osDestroyThread(address_of(thread('C'))), osDestroyThread(address_of(thread('D')));
             try_send(*shared_queue, Message('x')), note('1'), osStartThread(thread('D'));
         },
         "C1"},
        {"a thread doesn't inherit the turn of one that was destroyed in its record",
         [] {
             // One record is filled twice in a row. The second thread has to get a turn of its
             // own, so its C must stand before '1'.
             test_threads::replace(thread('C'), test_threads::never_call, 0);
             test_threads::replace(thread('C'), test_threads::letter, 'C'), note('1');
         },
         "C1"},
        {"threads whose records a mod has spoiled are left out",
         [] {
             // C runs at once and waits for a message, while A and B are merely ready. Then the
             // links of A and C are overwritten, and B's stays good.
             osStartThread(thread('A')), osStartThread(thread('B')), osStartThread(thread('C'));
             thread('A').companion = 12345, thread('C').companion = thread('B').companion;
             // C would outrank everyone but doesn't get x. At priority 1 the script gives way to
             // B, which takes x from the queue; A, though above 1 as well, is passed over.
             send(*shared_queue, Message('x')), osSetThreadPri(nullptr, 1), note('1');
         },
         "CBxB1"},
        {"a mod is interrupted after a second, and from then on at once",
         [] {
             constexpr int interruptions_of_a_second = 500;
             // Makes C ready without handing over to it. The loop interrupts 499 times, which is
             // one too few, so '1' still comes before C; the 500th interruption gives C its turn.
             schedule_thread(thread('C'));
             for (int i = 1; i < interruptions_of_a_second; ++i) interrupt_mod();
             note('1'), interrupt_mod(), note('2');
             // Now a single interruption is enough for D, without another 500. A has priority 5
             // and stays behind the script.
             osStartThread(thread('A')), schedule_thread(thread('D')), note('3'), interrupt_mod(), note('4');
         },
         "1C23D4"},
        {"a thread can ask for itself",
         [] { note(char('0' + osGetThreadPri(nullptr) - 5)), note(osGetThreadId(nullptr) == this_thread()->id ? 'y' : 'n'); },
         "5y"},
    };
    for (const auto& test : cases) {
        // Two places let a script send twice without having to wait. Making the queue anew also
        // drops messages that the last case left.
        create_queue(*shared_queue, Ptr<Message>(free_memory + 0x20), 2);
        // Cases destroy threads, change their priorities and spoil their links, so all four are
        // made again. They stay stopped until a script starts them.
        for (const char name : {'A', 'B', 'C', 'D'})
            threads[name - 'A'] = address_of(create_thread(letter, name == 'A' ? 5 : name == 'B' ? 10 : 15, u32(name)));
        test_threads::steps = test.steps;
        trace.clear();
        run(create_thread(test_threads::script, 10));
        EXPECT_EQ(result, test.trace) << test.what;
        // Ends the whole test on failure, as a thread that lives on could write into the trace of
        // the next case.
        ASSERT_TRUE(stop_threads(std::chrono::minutes(1)));
    }
}

TEST_F(Threads, QueuesAreOrderedByPriority)
{
    // Only the records are used here and no thread runs. The head lies at the start of free memory
    // and record n at 0x100 times n behind it.
    const Ptr<Ptr<OSThread>> head{free_memory};
    std::string ids;
    for (const auto& [priority, id] : {std::pair{30, 1}, {20, 2}, {20, 3}, {40, 4}, {20, 5}}) {
        const Ptr<OSThread> added{free_memory + 0x100 * u32(id)};
        added->priority = priority;
        added->id = id;
        thread_queue_insert(head, *added);
    }
    testing::internal::CaptureStderr();
    // A second insertion is reported and changes nothing: 2 turns up just once in the result.
    thread_queue_insert(head, *Ptr<OSThread>(free_memory + 0x200));
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "miravon: thread 2 was put in a queue it was in already\n");
    // Removing tells whether the thread was there, so the second try gives false.
    EXPECT_TRUE(thread_queue_remove(head, *Ptr<OSThread>(free_memory + 0x300)));
    EXPECT_FALSE(thread_queue_remove(head, *Ptr<OSThread>(free_memory + 0x300)));
    while (*head) ids += std::to_string(thread_queue_pop(head)->id);
    // Of equals the one inserted last comes first. The queue was 4, 1, 5, 3, 2 before 3 was taken
    // out.
    EXPECT_EQ(ids, "4152");
}

namespace test_threads {

constexpr u32 round_count = 5000;
extern Routine<void(u32)> pass_on, spin, create_many, poll, poll_from_the_start, send_late, ask_for_nothing;

// Four threads in a ring: each takes a message from its queue and passes it on, one more.
GAME_ROUTINE(0x80900030, void, pass_on)(u32 number)
{
    const Ptr<MessageQueue> queues{free_memory};
    for (u32 round = 0; round < round_count; ++round) {
        // One message goes round, so at most one of the four has something to do and every step
        // needs a change of threads.
        const Message message = receive(queues[number]);
        send(queues[(number + 1) % 4], Message(message.address + 1));
    }
    // Thread 3 makes the last step of the last round. By then the others have passed on their last
    // message, and its own stays in queue 0.
    if (number == 3) finish();
}

GAME_ROUTINE(0x80900040, void, spin)(u32)
{
    // Comes first so that run can return while this thread is still busy. The loop has no end, so
    // the thread must be stopped from outside.
    finish();
    for (;;) try_receive(*shared_queue);
}

GAME_ROUTINE(0x80900080, void, create_many)(u32)
{
    finish();
    // The new threads are not started. Stopping may fall anywhere among the 300 creations or into
    // the receive after them, which finds an empty queue.
    for (u32 i = 0; i < 300; ++i) osCreateThread(*Ptr<OSThread>(free_memory + 0x10000 + 0x40 * i), 1, spin, 0, 0, 1);
    receive(*shared_queue);
}

// Two of these could hand over to each other for ever, or the higher one keep the lower one from what it waits for.
GAME_ROUTINE(0x80900050, void, poll)(u32 count)
{
    while (u32(shared_queue->count) != count) yield_hook();
    note('p');
    // The count serves as a plain number here, with no message behind it. Raising it from 1 to 2
    // releases the poller that waits for 2.
    ++shared_queue->count;
    if (trace == "sendpp") finish();
}

// When the others come, the idle thread has had a turn already, and must not wait for a device in its next one.
GAME_ROUTINE(0x80900090, void, poll_from_the_start)(u32 count)
{
    yield_hook();
    // Only the thread of priority 5 can begin: it sets the count to 1, which frees priority 8,
    // which in turn frees this one at 10.
    schedule_thread(thread('A'));
    schedule_thread(thread('B'));
    poll(count);
}

GAME_ROUTINE(0x80900060, void, send_late)(u32)
{
    trace += "send";
    shared_queue->count = 1;
}

GAME_ROUTINE(0x80900070, void, ask_for_nothing)(u32) { routine_at(0x80900074); }

}

TEST_F(Threads, PassThousandsOfMessages)
{
    const Ptr<MessageQueue> queues{free_memory};
    for (s32 i = 0; i < 4; ++i) {
        // Each queue has a single place, in buffers that lie side by side.
        create_queue(queues[i], Ptr<Message>(free_memory + 0x100) + i, 1);
        threads[i + 8] = address_of(create_thread(test_threads::pass_on, 10 + i, u32(i)));
    }
    for (s32 i = 1; i < 4; ++i) schedule_thread(*threads[i + 8]);
    // The first message is there before thread 0 runs, so the ring can't come to rest at its
    // start.
    send(queues[0], Message(0u));
    run(*threads[8]);
    ASSERT_TRUE(stop_threads(std::chrono::minutes(1)));
    // It began as 0 and gained one at each of 4 times 5000 steps, so it ends as 20000.
    EXPECT_EQ(receive(queues[0]).address, 4 * test_threads::round_count);
}

// There is nothing to compare afterwards, since the pollers call finish only when the trace reads
// "sendpp".
TEST_F(Threads, PollWhatLowerOnesWillChange)
{
    trace.clear();
    *shared_queue = {};
    threads[0] = address_of(create_thread(test_threads::send_late, 5));
    threads[1] = address_of(create_thread(test_threads::poll, 8, 1));
    run(create_thread(test_threads::poll_from_the_start, 10, 2));
}

TEST_F(Threads, BeginWithTheUsualRounding)
{
    trace.clear();
    test_threads::steps = [] { note(char('0' + read_float_control())); };
    // Set only while the thread is created and put back before it runs. The script must read 0,
    // not what its creator had at that moment.
    write_float_control(2);
    OSThread& created = create_thread(test_threads::script, 10);
    write_float_control(0);
    run(created);
    EXPECT_EQ(result, "0");
}

TEST_F(Threads, EndWhereverTheyAre)
{
    // Three states are to be ended: one thread that was not started, one that is ready but
    // outranked, and one that loops without end.
    create_queue(*shared_queue, Ptr<Message>(free_memory + 0x20), 2);
    create_thread(test_threads::letter, 1);  // is never started
    schedule_thread(create_thread(test_threads::letter, 1));
    run(create_thread(test_threads::spin, 10));
    EXPECT_TRUE(stop_threads(std::chrono::minutes(1)));
}

TEST_F(Threads, EndWhileTheyCreateOthers)
{
    create_queue(*shared_queue, Ptr<Message>(free_memory + 0x20), 2);
    run(create_thread(test_threads::create_many, 10));
    EXPECT_TRUE(stop_threads(std::chrono::minutes(1)));
}

TEST_F(Threads, CanEndTheProgram)
{
    const auto end_in_thread = [this](const Routine<void(u32)>& entry) {
        start_memory();
        osStartThread(create_thread(entry, 1));
        // Gives the game thread time to end the process. If it doesn't, the statement returns and
        // the expectation fails.
        std::this_thread::sleep_for(std::chrono::seconds(10));
    };
    EXPECT_EXIT(end_in_thread(test_threads::ask_for_nothing), testing::ExitedWithCode(1),
                "Failed to find function at 0x80900074");
    create_queue(*shared_queue, Ptr<Message>(free_memory + 0x20), 2);
    // With the queue empty, the only thread waits for a message that nobody can send.
    EXPECT_EXIT(end_in_thread(test_threads::letter), testing::ExitedWithCode(1), "No threads left to run!");
}
