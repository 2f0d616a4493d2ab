// What it costs to hand the processor from one game thread to another, beside two bare threads that pass
// the system's semaphore.

#include "base/semaphore.h"
#include "bench/report.h"
#include "guest/table.h"
#include "os/messages.h"

#include <thread>

using Clock = std::chrono::steady_clock;

// Each of two threads goes round half as often, 50000 times, and passes on once per round. A total
// of 200000 microseconds is thus 2 for one hand-over.
constexpr int hand_overs = 100000;

namespace bench {

using namespace miravon;
constexpr Section section = Section::Added;

constexpr u32 data = 0x80900000;
const Ptr<MessageQueue> queues{data};
static base::Semaphore finished;

extern Routine<void(u32)> answer, idle;
GAME_ROUTINE(0x80901010, void, idle)(u32) { idle_loop(); }
// Takes a message from its own queue and sends it to the other's, so a single message goes back
// and forth and each thread waits until the other has sent. Thread 1's last message stays in queue
// 0, whose one place is free by then, so that send does not block.
GAME_ROUTINE(0x80901000, void, answer)(u32 number)
{
    for (int i = 0; i < hand_overs / 2; ++i) {
        const Message message = receive(queues[number]);
        send(queues[1 - number], message);
    }
    finished.release();
    osStopThread(nullptr);
}

}

static double microseconds_since(Clock::time_point start)
{
    return std::chrono::duration<double, std::micro>(Clock::now() - start).count() / hand_overs;
}

static double measure_game_threads()
{
    using namespace bench;
    start_memory();
    constexpr zarn::overlays::CodeSection sections[] = {{0, memory_start, 8 << 20, Section::Resident}};
    zarn::overlays::register_sections(sections);
    zarn::overlays::init_overlays();
    mark_init_thread();
    zarn_context registers{};
    registers.r[reg::sp] = data + 0x100000;
    cpu = &registers;
    const Ptr<OSThread> threads{data + 0x2000};
    for (s32 i = 0; i < 2; ++i) {
        create_queue(queues[i], Ptr<Message>(data + 0x1000) + i, 1);
        osCreateThread(threads[i], i, answer, u32(i), data + 0x200000 + u32(i) * 0x10000, 10);
    }
    // At priority 0, under the 10 of the other two, this one runs only while both of them wait.
    osCreateThread(threads[2], 2, idle, 0, data + 0x300000, 0);
    schedule_thread(threads[1]);
    schedule_thread(threads[2]);
    // The message is in queue 0 before the clock starts, so thread 0 finds it at once when it is
    // started.
    send(queues[0], nullptr);
    const auto start = Clock::now();
    osStartThread(threads[0]);
    finished.acquire();
    const double result = microseconds_since(start);
    stop_threads(std::chrono::seconds(1));
    return result;
}

static double measure_bare_threads()
{
    // Both start at zero, so each wait needs a post from the other thread. A round holds two
    // hand-overs, which makes the same 100000 as between the game threads.
    sem_t mine, others;
    sem_init(&mine, 0, 0);
    sem_init(&others, 0, 0);
    std::thread other([&] {
        for (int i = 0; i < hand_overs / 2; ++i) {
            sem_wait(&others);
            sem_post(&mine);
        }
    });
    const auto start = Clock::now();
    for (int i = 0; i < hand_overs / 2; ++i) {
        sem_post(&others);
        sem_wait(&mine);
    }
    const double result = microseconds_since(start);
    // The time is already taken, so the thread's end does not count. It must end before the
    // semaphores, which live in this function.
    other.join();
    return result;
}

int main()
{
    const double bare = measure_bare_threads();
    const double game = measure_game_threads();
    report("hand-over between game threads", game, "us", at_most(1.5, "bare threads", bare));
}
