#include "diagnostics/threads.h"

#include "base/files.h"

#include <atomic>
#include <csignal>
#include <cstring>
#include <mutex>

#include <semaphore.h>
#include <unistd.h>

namespace dravik {

namespace {

// Whoever takes the thread's number out of it, the thread or the one who has waited too long, decides whether it is answered.
struct Question {
    std::mutex mutex;  // one is asked at a time
    std::atomic<int> thread = 0;
    sem_t answered;
    ThreadSample answer;

    bool take(int number) { return thread.compare_exchange_strong(number, 0); }
};

}

static Question question;
constexpr const char* tasks = "/proc/self/task";

static int sampling_signal() { return SIGRTMIN; }

static bool takes_signals(const base::Path& task)
{
    constexpr std::string_view blocked = "SigBlk:";
    const std::string status = base::read_file(task / "status").value_or("");
    const std::size_t at = status.find(blocked);
    return at != status.npos && !(std::strtoull(&status[at + blocked.size()], nullptr, 16) >> (sampling_signal() - 1) & 1);
}

std::vector<int> other_threads()
{
    std::vector<int> threads;
    std::error_code error;
    for (const auto& task : std::filesystem::directory_iterator(tasks, error)) {
        const int thread = std::atoi(task.path().filename().c_str());
        if (thread != gettid() && takes_signals(task)) threads.push_back(thread);
    }
    return threads;
}

// A call that the signal has ended lies behind the address, one that will be made anew at it.
static bool is_at_system_call(std::uintptr_t address)
{
    constexpr std::uintptr_t page_size = 4096;
    const auto is_call = [](const u8* code) { return code[0] == 0x0F && code[1] == 0x05; };
    const u8* const code = reinterpret_cast<const u8*>(address);
    return is_call(code) || (address % page_size >= 2 && is_call(code - 2));
}

static void answer(int, siginfo_t*, void* context)
{
    if (!question.take(gettid())) return;
    const int error = errno;
    const Stack stack = interrupted_stack(*static_cast<ucontext_t*>(context));
    question.answer = {stack, miravon::this_thread(), is_at_system_call(stack.addresses[0])};
    sem_post(&question.answered);
    errno = error;
}

static void prepare_questions()
{
    sem_init(&question.answered, 0, 0);
    struct sigaction action = {};
    action.sa_sigaction = answer;
    action.sa_flags = SA_SIGINFO | SA_RESTART | SA_NODEFER;
    sigaction(sampling_signal(), &action, nullptr);
}

static bool is_answered_within_a_second()
{
    timespec limit;
    clock_gettime(CLOCK_REALTIME, &limit);
    ++limit.tv_sec;
    while (sem_timedwait(&question.answered, &limit) != 0)
        if (errno != EINTR) return false;
    return true;
}

std::optional<ThreadSample> sample_thread(int thread)
{
    static std::once_flag prepared;
    std::call_once(prepared, prepare_questions);

    const std::lock_guard lock(question.mutex);
    question.thread = thread;
    const bool is_there = tgkill(getpid(), thread, sampling_signal()) == 0;
    while (!(is_there && is_answered_within_a_second()))
        if (question.take(thread)) return {};
    return question.answer;
}

bool is_running(int thread)
{
    // The state follows the name, which stands in brackets and may hold some itself.
    const std::string status = base::read_file(base::Path(tasks) / std::to_string(thread) / "stat").value_or("");
    return status.compare(status.rfind(')') + 1, 2, " R") == 0;
}

s64 processor_time_of(int thread)
{
    // The C library makes this of a thread's number only for those who have its handle.
    constexpr clockid_t time_of_one_thread = 6;
    timespec time{};
    clock_gettime(~thread * 8 | time_of_one_thread, &time);
    return time.tv_sec * 1'000'000'000 + time.tv_nsec;
}

}
