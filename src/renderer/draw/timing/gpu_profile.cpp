/*
 * Collects how long the GPU worked on frames between start and stop. The optional record is also
 * the switch: while it is empty the adding methods change nothing, and stop takes it out and
 * leaves it empty. All members lock the same mutex, so threads that draw may add while another
 * starts, asks or stops.
 */
#include "renderer/draw/timing/gpu_profile.h"

#include <utility>

namespace Vantor {

// Gives the time of the whole frame.
static double add(GpuTimes& sums, const GpuTimes& times)
{
    double whole = 0;
    for (std::size_t i = 0; i < times.size(); ++i) {
        sums[i] += times[i];
        whole += times[i];
    }
    return whole;
}

void GpuProfile::start()
{
    const std::lock_guard lock(mutex);
    frames = Frames{};
}

GpuProfile::Frames GpuProfile::stop()
{
    const std::lock_guard lock(mutex);
    return std::exchange(frames, {}).value_or(Frames{});
}

bool GpuProfile::isCollecting()
{
    const std::lock_guard lock(mutex);
    return frames.has_value();
}

void GpuProfile::addRendered(const GpuTimes& times, u64 framebuffers, u64 drawCalls)
{
    const std::lock_guard lock(mutex);
    if (!frames) return;
    frames->renderTimes.push_back(add(frames->times, times));
    frames->framebuffers += framebuffers;
    frames->drawCalls += drawCalls;
}

void GpuProfile::addToLastRendered(const GpuTimes& times)
{
    const std::lock_guard lock(mutex);
    // Without an earlier frame in this collection the times are dropped whole, sums included.
    if (frames && !frames->renderTimes.empty()) frames->renderTimes.back() += add(frames->times, times);
}

void GpuProfile::addPresented(const GpuTimes& times)
{
    const std::lock_guard lock(mutex);
    if (frames) frames->presentTimes.push_back(add(frames->times, times));
}

GpuProfile& gpuProfile()
{
    static GpuProfile& profile = *new GpuProfile;  // threads may draw while the program ends
    return profile;
}

}
