#include "audio/output/output_limiter.h"

#include <algorithm>
#include <cmath>

namespace dravik {

constexpr f32 threshold = 0.9f, ceiling = 1;
constexpr f64 lookahead_seconds = 0.003, release_seconds = 0.06;
constexpr f32 release_target = 1.001f;  // beyond 1, so that the gain gets there

OutputLimiter::OutputLimiter(u32 rate)
    : release(f32(1 - std::exp(-1 / (rate * release_seconds)))),
      delayed(2 * std::size_t(std::max(std::lround(rate * lookahead_seconds), 1L))),
      required(delayed.size() / 2 + 1, 1),
      applied(required),
      calm_frames(required.size()),
      applied_sum(f64(applied.size()))
{}

// What all frames that are on their way can bear. Peaks are bent towards the ceiling.
f32 OutputLimiter::highest_gain(f32 peak)
{
    constexpr f32 knee = ceiling - threshold;
    const bool is_loud = peak > threshold;
    required[next_gain] = is_loud ? (std::tanh((peak - threshold) / knee) * knee + threshold) / peak : 1;
    calm_frames = is_loud ? 0 : calm_frames + 1;
    return calm_frames < required.size() ? std::ranges::min(required) : 1;
}

// Exactly 1 while nothing is limited, whatever the running sum has gathered in rounding.
f32 OutputLimiter::mean_gain()
{
    const f32 leaving = std::exchange(applied[next_gain], gain);
    next_gain = (next_gain + 1) % applied.size();
    lowered_gains = lowered_gains + (gain < 1) - (leaving < 1);
    applied_sum = lowered_gains != 0 ? applied_sum + gain - leaving : f64(applied.size());
    return f32(applied_sum / f64(applied.size()));
}

void OutputLimiter::count(f32 mean)
{
    const bool was_limiting = std::exchange(is_limiting, mean < 1);
    ++counts.frames;
    counts.limited_frames += is_limiting;
    counts.times_engaged += is_limiting && !was_limiting;
    counts.lowest_gain = std::min(counts.lowest_gain, mean);
}

void OutputLimiter::process(std::span<f32> samples)
{
    for (std::size_t i = 0; i + 1 < samples.size(); i += 2) {
        const f32 peak = std::max(std::abs(samples[i]), std::abs(samples[i + 1]));
        gain = std::min(gain + (release_target - gain) * release, highest_gain(peak));
        const f32 mean = mean_gain();
        // The clamp only catches what rounding adds.
        for (f32& sample : samples.subspan(i, 2))
            sample = std::clamp(std::exchange(delayed[next_delayed++], sample) * mean, -ceiling, ceiling);
        if (next_delayed == delayed.size()) next_delayed = 0;
        count(mean);
    }
}

}
