// Computes sounds. Whatever is done to a wave takes its end as joined to its start, so that a loop has no seam.
#pragma once

#include "guest/memory.h"

#include <cmath>
#include <numbers>
#include <vector>

namespace cartridge::sound {

constexpr u32 wave_rate = 22050;
using Wave = std::vector<f64>;

inline f64 sine(f64 turns) { return std::sin(2 * std::numbers::pi * turns); }
inline f64 decay(f64 time, f64 seconds) { return std::exp(-time / seconds); }
inline f64 frequency_of(f64 key) { return 440 * std::exp2((key - 69) / 12); }

// From its value at each time.
Wave render(f64 seconds, auto value_at)
{
    Wave wave(std::size_t(std::round(seconds * wave_rate)));
    for (std::size_t i = 0; i < wave.size(); ++i) wave[i] = value_at(f64(i) / wave_rate);
    return wave;
}

Wave noise(f64 seconds, u32 seed);
Wave fading(Wave wave, f64 seconds);                         // to a third in that time
Wave drop(f64 seconds, f64 from, f64 to, f64 fall_seconds);  // a sine that glides from one frequency towards another
Wave thump(f64 seconds, f64 from, f64 to);

// What they give has the power 1. The sharper a band, the more it rings.
Wave low_pass(const Wave& wave, f64 frequency);
Wave band_pass(const Wave& wave, f64 frequency, f64 sharpness);

Wave operator+(Wave one, const Wave& other);  // as long as the longer
Wave operator*(Wave one, const Wave& other);  // of the same length
Wave operator*(f64 factor, Wave wave);
Wave after(f64 seconds, Wave wave);
Wave saturated(Wave wave);  // rounds off what goes beyond 1

// The values of a sample, as loud as they can be. What is played once begins and ends in silence.
std::vector<s16> as_loop(const Wave& wave);
std::vector<s16> as_one_shot(Wave wave);

}
