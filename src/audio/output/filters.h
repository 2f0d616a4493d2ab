// What the windowed-sinc filters share.
#pragma once

#include "guest/memory.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <numeric>

namespace dravik {

f64 sinc(f64 x);               // 0 at each whole number but 0
f64 kaiser(f64 x, f64 shape);  // a window from -1 to 1

// The weights that a function gives for each tap, scaled so that they sum to 1.
template <std::size_t count> std::array<f32, count> normalised_weights(auto weight_of)
{
    std::array<f64, count> exact;
    for (std::size_t tap = 0; tap < count; ++tap) exact[tap] = weight_of(f64(tap));
    const f64 sum = std::accumulate(exact.begin(), exact.end(), 0.0);
    std::array<f32, count> weights;
    for (std::size_t tap = 0; tap < count; ++tap) weights[tap] = f32(exact[tap] / sum);
    return weights;
}

// The compiler may not reorder a sum of floats, so it is spelled out as four sums side by side.
template <std::size_t count> f32 weighted_sum(const std::array<f32, count>& weights, const f32* samples)
{
    static_assert(count % 4 == 0);
    using Four [[gnu::vector_size(16)]] = f32;
    Four sums{};
#pragma GCC unroll 16
    for (std::size_t i = 0; i < count; i += 4) {
        Four four_weights, four_samples;
        std::memcpy(&four_weights, &weights[i], sizeof(Four));
        std::memcpy(&four_samples, samples + i, sizeof(Four));
        sums += four_weights * four_samples;
    }
    return (sums[0] + sums[2]) + (sums[1] + sums[3]);
}

// Weights for any place between the two taps in the middle.
template <std::size_t count> class PolyphaseFilter {
    static constexpr std::size_t phase_count = 256;
    using Weights = std::array<f32, count>;

    std::array<Weights, phase_count + 1> phases;

public:
    // The cutoff is in cycles for each sample; the shape is the window's.
    PolyphaseFilter(f64 cutoff, f64 shape)
    {
        constexpr f64 reach = count / 2;
        for (std::size_t phase = 0; phase <= phase_count; ++phase)
            phases[phase] = normalised_weights<count>([&](f64 tap) {
                const f64 distance = tap - (reach - 1) - f64(phase) / phase_count;
                return sinc(2 * cutoff * distance) * kaiser(distance / reach, shape);
            });
    }

    // The fraction runs from 0 to 1.
    Weights weights_at(f32 fraction) const
    {
        const f32 place = fraction * phase_count;
        const u32 phase = std::min<u32>(u32(place), phase_count - 1);
        const f32 rest = place - f32(phase);
        const Weights &before = phases[phase], &after = phases[phase + 1];
        Weights weights;
#pragma GCC unroll 64
        for (std::size_t tap = 0; tap < count; ++tap) weights[tap] = before[tap] + rest * (after[tap] - before[tap]);
        return weights;
    }
};

}
