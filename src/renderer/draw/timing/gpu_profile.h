// How long the GPU works on each part of a frame. Nothing is measured unless somebody collects.
#pragma once

#include "base/numbers.h"

#include <array>
#include <mutex>
#include <optional>
#include <vector>

namespace Vantor {

enum class GpuWork { Uploads, Vertices, Setup, FramebufferOperations, Draws, Resolves, Resolve, VideoInterface, Interface };

// In milliseconds, for each kind of work. From Resolve on it is that of showing a frame, before it that of drawing one.
using GpuTimes = std::array<double, std::size_t(GpuWork::Interface) + 1>;

class GpuProfile {
public:
    struct Frames {
        std::vector<double> renderTimes, presentTimes;
        GpuTimes times{};  // these three are sums
        u64 framebuffers = 0, drawCalls = 0;
    };

    void start();
    Frames stop();

    bool isCollecting();
    void addRendered(const GpuTimes& times, u64 framebuffers, u64 drawCalls);
    void addToLastRendered(const GpuTimes& times);  // what another list has done for that frame
    void addPresented(const GpuTimes& times);

private:
    std::mutex mutex;
    std::optional<Frames> frames;
};

// The program has one, whichever device draws.
GpuProfile& gpuProfile();

}
