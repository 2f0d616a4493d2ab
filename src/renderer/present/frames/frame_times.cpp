#include "renderer/present/frames/frame_times.h"

#include <cmath>
#include <thread>
#include <utility>

namespace Vantor {

namespace {

// How long the shortest sleep takes in truth, in seconds.
class SleepEstimate {
    double mean = 1e-4, squares = 0, count = 1;

public:
    double longest = 1e-4;  // but for rare ones

    void add(double observed)
    {
        ++count;
        const double difference = observed - mean;
        mean += difference / count;
        squares += difference * (observed - mean);
        longest = mean + 2 * std::sqrt(squares / (count - 1));
    }
};

}

void preciseSleepUntil(Clock::time_point time)
{
    using Seconds = std::chrono::duration<double>;
    constexpr Seconds interrupted{0.002};  // somebody else had the processor: that says nothing about sleeping
    static thread_local SleepEstimate estimate;

    for (auto now = Clock::now(); Seconds(time - now).count() > estimate.longest;) {
        std::this_thread::sleep_for(std::chrono::microseconds(100));
        const auto before = std::exchange(now, Clock::now());
        if (now - before < interrupted) estimate.add(Seconds(now - before).count());
    }
    while (Clock::now() < time) {}
}

}
