// Keeps stereo sound within full scale. It delays the sound by 3 ms, so that it is quiet in time for each peak.
#pragma once

#include "guest/memory.h"

#include <vector>

namespace dravik {

class OutputLimiter {
public:
    struct Statistics {
        u64 frames = 0, limited_frames = 0, times_engaged = 0;
        f32 lowest_gain = 1;
    };

    explicit OutputLimiter(u32 rate);
    void process(std::span<f32> samples);
    const Statistics& statistics() const { return counts; }

private:
    f32 release;
    std::vector<f32> delayed;  // a ring of stereo frames
    std::size_t next_delayed = 0;

    // Rings with a gain for each delayed frame and the newest: what its peak asks for, and what that came to.
    std::vector<f32> required, applied;
    std::size_t next_gain = 0;
    std::size_t calm_frames;        // since the last peak
    std::size_t lowered_gains = 0;  // among the applied ones
    f64 applied_sum;
    f32 gain = 1;
    bool is_limiting = false;
    Statistics counts;

    f32 highest_gain(f32 peak);
    f32 mean_gain();
    void count(f32 mean);
};

}
