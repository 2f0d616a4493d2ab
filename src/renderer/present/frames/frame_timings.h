// How long each part of the renderer takes, frame by frame. Nothing is measured while nobody looks.
#pragma once

#include "renderer/present/frames/frame_times.h"

#include <array>
#include <atomic>
#include <mutex>

namespace Vantor {

enum class FrameTime {
    Present,  // from one to the next
    RendererCpu,
    RendererGpu,
    Matching,
    Workload,
    DisplayListApi,  // from one to the next
    DisplayListCpu,
    UpdateScreenApi,      // from one to the next
    UpdateScreenChanged,  // from one change to the next
    UpdateScreenCpu,
};

// Any thread may use it.
class FrameTimings {
public:
    using Histories = std::array<FrameTimeHistory, std::size_t(FrameTime::UpdateScreenCpu) + 1>;

    void watch(bool on)
    {
        if (isWatched == on) return;
        const std::lock_guard lock(mutex);
        if (on) histories = Histories();
        isWatched = on;
    }
    bool isOn() const { return isWatched; }

    void push(FrameTime time, double milliseconds)
    {
        change(time, [&](FrameTimeHistory& history) { history.push(milliseconds); });
    }
    void log(FrameTime time)
    {
        change(time, [](FrameTimeHistory& history) { history.log(); });
    }

    Histories get() const
    {
        const std::lock_guard lock(mutex);
        return histories;
    }

private:
    void change(FrameTime time, const auto& action)
    {
        if (!isWatched) return;
        const std::lock_guard lock(mutex);
        action(histories[std::size_t(time)]);
    }

    std::atomic<bool> isWatched = false;
    mutable std::mutex mutex;
    Histories histories;
};

// Notes how long its scope takes. Without timings it does nothing.
class TimedSection {
    FrameTimings* const timings;
    const FrameTime time;
    const Clock::time_point start;

public:
    TimedSection(FrameTimings* timings, FrameTime time)
        : timings(timings && timings->isOn() ? timings : nullptr),
          time(time),
          start(this->timings ? Clock::now() : Clock::time_point())
    {}
    TimedSection(const TimedSection&) = delete;
    ~TimedSection()
    {
        if (timings) timings->push(time, std::chrono::duration<double, std::milli>(Clock::now() - start).count());
    }
};

}
