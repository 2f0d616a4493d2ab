/*
 * Checks the message queues, the locks built on them, the timers that send to them and the clock.
 * Messages are single letters, so the content and order of a queue can be compared as a string.
 * The fixture fills one queue in the game's memory and empties it again; messages from other
 * threads enter it by way of enqueue_external_message and are seen when the test receives. Timer
 * tests wait for a number of letters with a time limit.
 */
#include "tests/system.h"

#include <map>
#include <thread>

namespace {

using namespace miravon;

const Ptr<MessageQueue> letter_queue{free_memory};

class Messages : public System {
protected:
    // The capacity must be at least the number of letters, or send meets a full queue.
    void make_queue(const std::string& letters, s32 capacity)
    {
        create_queue(*letter_queue, Ptr<Message>(free_memory + 0x20), capacity);
        for (const char letter : letters) send(*letter_queue, Message(u32(letter)));
    }

    static std::string take_all()
    {
        // Taking a message makes room, so messages that wait outside the full queue can follow and
        // end up in the result as well.
        std::string letters;
        while (const auto message = try_receive(*letter_queue)) letters += char(message->address);
        return letters;
    }
};

}

TEST_F(Messages, KeepTheirOrderInARing)
{
    make_queue("AB", 3);
    // The ring starts at slot 0, so a message put in front goes to slot 2, the last of three, and
    // the queue reads JAB.
    EXPECT_EQ(osJamMesg(letter_queue, Message(u32('J')), 0), 0);
    EXPECT_EQ(osSendMesg(letter_queue, Message(u32('C')), 0), -1);
    EXPECT_EQ(osJamMesg(letter_queue, Message(u32('C')), 2), -1);  // only 1 means to wait
    EXPECT_EQ(osRecvMesg(letter_queue, nullptr, 0), 0);            // consumes J
    EXPECT_TRUE(try_send(*letter_queue, Message(u32('D'))));
    EXPECT_EQ(take_all(), "ABD");
    // Without a queue the call succeeds at once, even when asked to wait.
    EXPECT_EQ(osSendMesg(nullptr, nullptr, 1), 0);

    make_queue("", 4);
    osJamMesg(letter_queue, Message(u32('J')), 0);
    // In an empty ring of 4, the slot before 0 is 3.
    EXPECT_EQ(letter_queue->first, 3);
}

// A full queue makes some messages from outside wait, and loses the others.
TEST_F(Messages, ArriveFromOtherThreads)
{
    make_queue("AB", 2);
    std::thread([] {
        enqueue_external_message({.queue = letter_queue, .message = Message(u32('l'))});
        enqueue_external_message({.queue = letter_queue, .message = Message(u32('w')), .can_wait = true});
        enqueue_external_message({.queue = letter_queue, .message = Message(u32('x')), .can_wait = true});
        enqueue_external_message({.can_wait = true});
        // Joined before anything is received, so all of these meet the full queue. l and h get
        // lost, w and x wait, and the entry without a queue disturbs nothing.
        EXPECT_EQ(osSendMesg(letter_queue, Message(u32('h')), 1), 0);  // never waits
    }).join();
    EXPECT_EQ(take_all(), "ABwx");

    make_queue("", 4);
    enqueue_external_message({.queue = letter_queue, .message = Message(u32('a'))});
    enqueue_external_message({.queue = letter_queue, .message = Message(u32('j')), .jam = true});
    EXPECT_EQ(take_all(), "ja");
}

TEST_F(Messages, MakeLocks)
{
    // A free lock is a queue that holds one message. Lock takes it, and gives it back at the end
    // of its scope.
    create_lock(*letter_queue, Ptr<Message>(free_memory + 0x20));
    {
        const Lock lock(*letter_queue);
        EXPECT_EQ(letter_queue->count, 0);
    }
    EXPECT_EQ(letter_queue->count, 1);
    try {
        const Lock lock(*letter_queue);
        throw thread_terminated();
    } catch (const thread_terminated&) {}
    // Unwinding by thread_terminated runs the destructor of Lock too, which must not give the
    // message back in this case.
    EXPECT_EQ(letter_queue->count, 0) << "a thread that ends keeps its locks";
}

namespace {

constexpr u64 one_millisecond = counts_per_millisecond;
const Ptr<OSTimer> timers{free_memory + 0x100};

// Returns fewer letters if a minute passes first, so a lost message fails the comparison instead
// of hanging the test.
std::string wait_for(std::size_t count)
{
    std::string letters;
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    while (letters.size() < count && std::chrono::steady_clock::now() < end)
        if (const auto message = try_receive(*letter_queue)) letters += char(message->address);
    return letters;
}

}

TEST_F(Messages, ComeFromTimersInTheirOrder)
{
    make_queue("", 16);
    osSetTimer(timers[0], 30 * one_millisecond, 0, letter_queue, Message(u32('c')));
    osSetTimer(timers[1], 10 * one_millisecond, 0, letter_queue, Message(u32('a')));
    osSetTimer(timers[2], 5000 * one_millisecond, 0, letter_queue, Message(u32('x')));
    osSetTimer(timers[2], 20 * one_millisecond, 0, letter_queue, Message(u32('b')));  // replaces the one before
    // A busy PC may take so long from call to call that they are due in another order.
    std::map<u64, char> due{{timers[0].value, 'c'}, {timers[1].value, 'a'}, {timers[2].value, 'b'}};
    std::string expected;
    for (const auto& [time, letter] : due) expected += letter;
    // Usually "abc". The x, due after five seconds, must be gone because its timer was set again.
    EXPECT_EQ(wait_for(3), expected);
    // A timer's value is the count at which it is due, so no letter may come before the clock has
    // reached it.
    EXPECT_GE(get_count(), due.rbegin()->first);

    // No first delay, then one letter every 2 milliseconds from the same timer.
    osSetTimer(timers[0], 0, 2 * one_millisecond, letter_queue, Message(u32('p')));
    EXPECT_EQ(wait_for(3), "ppp");
}

TEST_F(Messages, ClockCountsAsTheConsoleDoes)
{
    using Clock = std::chrono::steady_clock;
    // The clock runs at 46,875 counts a millisecond, so the 20 milliseconds below are at least
    // 937,500 counts.
    const auto counts_in = [](Clock::duration time) { return std::chrono::duration<f64, std::milli>(time).count() * 46875; };
    const auto before_start = Clock::now();
    const u64 start = get_count();
    const auto after_start = Clock::now();
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    const auto before_end = Clock::now();
    // Subtracting one from the other requires osGetTime and get_count to share a starting point.
    const f64 counts = f64(osGetTime() - start);
    constexpr f64 one_microsecond = 47;
    // start was read somewhere between before_start and after_start. The shortest possible span
    // therefore begins at after_start and the longest at before_start, and a busy PC can't break
    // either bound.
    EXPECT_GE(counts, counts_in(before_end - after_start) - one_microsecond);
    EXPECT_LE(counts, counts_in(Clock::now() - before_start) + one_microsecond);
}
