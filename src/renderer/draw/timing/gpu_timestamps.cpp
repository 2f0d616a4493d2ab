/*
 * Splits a command list into measured stretches: begin writes timestamp 0, each accepted mark
 * writes the next, and resolve adds the gap before it to that mark's kind of work.
 */
#include "renderer/draw/timing/gpu_timestamps.h"

namespace Vantor {

constexpr u32 most_timestamps = 512;

void GpuTimestamps::begin(bool isWanted)
{
    marks.clear();
    profiling = isWanted || gpuProfile().isCollecting();
    if (profiling && !queryPool) queryPool = worker.device.createQueryPool(most_timestamps);
    profiling &= queryPool != nullptr;
    if (!profiling) return;
    worker.list->resetQueryPool(*queryPool);
    worker.list->writeTimestamp(*queryPool, 0);
}

void GpuTimestamps::mark(GpuWork work)
{
    // Timestamp 0 takes one of the 512 places, so marks after the 511th are dropped.
    if (!profiling || marks.size() + 1 == most_timestamps) return;
    marks.push_back(work);
    worker.list->writeTimestamp(*queryPool, u32(marks.size()));
}

std::optional<GpuTimes> GpuTimestamps::resolve() const
{
    if (!profiling) return {};
    const std::vector<u64> nanoseconds = queryPool->results();
    GpuTimes times{};
    // A gap from 1000000 to 3000000 adds 2 ms. A later time that is smaller would wrap the
    // unsigned difference, so it adds nothing.
    for (std::size_t i = 0; i < marks.size(); ++i)
        if (nanoseconds[i + 1] > nanoseconds[i])
            times[std::size_t(marks[i])] += double(nanoseconds[i + 1] - nanoseconds[i]) / 1e6;
    return times;
}

}
