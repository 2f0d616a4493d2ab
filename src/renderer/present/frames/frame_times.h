// When frames come, and how long they take.
#pragma once

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <numeric>
#include <optional>
#include <stop_token>
#include <vector>

namespace Vantor {

using Clock = std::chrono::steady_clock;

// Returns at this time or just after it, never more than the system's clock allows before.
void preciseSleepUntil(Clock::time_point time);

// The time by which the queues decide. Tests have one of their own.
class Timekeeper {
public:
    virtual ~Timekeeper() = default;
    virtual Clock::time_point now() const { return Clock::now(); }
    virtual void sleepUntil(Clock::time_point time) { preciseSleepUntil(time); }

    // Until the condition is met or the thread shall stop, but no longer than this.
    virtual void wait(std::condition_variable_any& changed, std::unique_lock<std::mutex>& lock, const std::stop_token& stop,
                      Clock::duration longest, const std::function<bool()>& condition) const
    {
        changed.wait_for(lock, stop, longest, condition);
    }
};

// The last so many durations, in milliseconds.
class FrameTimeHistory {
    std::optional<Clock::time_point> lastEvent;
    std::size_t measured = 0;

public:
    explicit FrameTimeHistory(std::size_t count = 120) : samples(count) {}

    std::vector<double> samples;
    std::size_t index = 0;  // of the oldest, which is the next to be replaced

    // Of those that were measured.
    double average() const
    {
        return std::accumulate(samples.begin(), samples.end(), 0.0) /
               double(std::clamp<std::size_t>(measured, 1, samples.size()));
    }

    void push(double milliseconds)
    {
        samples[index] = milliseconds;
        ++measured;
        index = (index + 1) % samples.size();
    }

    // Called at each event, it notes the times between them.
    void log()
    {
        const auto now = Clock::now();
        push(lastEvent ? std::chrono::duration<double, std::milli>(now - *lastEvent).count() : 0);
        lastEvent = now;
    }
};

}
