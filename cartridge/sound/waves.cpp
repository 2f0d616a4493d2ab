/*
 * Makes waves of floating-point values and turns them into 16-bit samples. A sound starts in
 * render, through noise or drop, is then faded, filtered, mixed or delayed, and leaves through
 * as_loop or as_one_shot. These two set the final loudness, so levels before them matter just in
 * relation to each other. The functions share no state and give back new waves, and noise depends
 * on its seed alone, so the same calls give the same sound.
 */
#include "cartridge/sound/waves.h"

#include <algorithm>
#include <numeric>
#include <random>

namespace cartridge::sound {

constexpr f64 highest_value = 30000;  // the mixer's curve between two values may lie above both

Wave noise(f64 seconds, u32 seed)
{
    std::minstd_rand random(seed);
    return render(seconds, [&](f64) { return 2.0 * f64(random()) / random.max() - 1; });
}

Wave fading(Wave wave, f64 seconds)
{
    // The fall within one value's time, multiplied up step by step. The exchange hands out the old
    // level, so the first value stays as it is.
    const f64 step = decay(1.0 / wave_rate, seconds);
    f64 level = 1;
    for (f64& value : wave) value *= std::exchange(level, level * step);
    return wave;
}

Wave drop(f64 seconds, f64 from, f64 to, f64 fall_seconds)
{
    // The phase in turns is the integral of a frequency that begins at from and nears to
    // exponentially. Multiplying the momentary frequency by the time instead would bend the glide.
    return render(seconds,
                  [&](f64 time) { return sine(to * time + (from - to) * fall_seconds * (1 - decay(time, fall_seconds))); });
}

Wave thump(f64 seconds, f64 from, f64 to) { return fading(drop(seconds, from, to, seconds / 10), seconds / 4); }

namespace {

struct FilterOutputs {
    Wave low, band;
};

}

// The first of its two rounds only brings the filter into the state that the wave's end leaves it in.
static FilterOutputs filter(const Wave& wave, f64 frequency, f64 sharpness)
{
    // The tangent makes up for the filter's warping of frequencies. The frequency must stay below
    // half of wave_rate, 11025.
    const f64 gain = std::tan(std::numbers::pi * frequency / wave_rate);
    FilterOutputs outputs{wave, wave};
    f64 band_state = 0, low_state = 0;
    for (s32 round = 0; round < 2; ++round)
        for (std::size_t i = 0; i < wave.size(); ++i) {
            // Input and both states are solved for at once, so the band needs no value from the
            // step before except through the states. The low output builds on it and must come
            // second.
            outputs.band[i] = (band_state + gain * (wave[i] - low_state)) / (1 + gain * (gain + 1 / sharpness));
            outputs.low[i] = low_state + gain * outputs.band[i];
            band_state = 2 * outputs.band[i] - band_state;
            low_state = 2 * outputs.low[i] - low_state;
        }
    return outputs;
}

// Scales the mean of the squares to 1. The wave must not be silent, as the sum of its squares is
// the divisor.
static Wave with_unit_power(const Wave& wave)
{
    return std::sqrt(f64(wave.size()) / std::inner_product(wave.begin(), wave.end(), wave.begin(), 0.0)) * wave;
}

// This sharpness gives the flattest response without a peak at the edge.
Wave low_pass(const Wave& wave, f64 frequency) { return with_unit_power(filter(wave, frequency, std::sqrt(0.5)).low); }
Wave band_pass(const Wave& wave, f64 frequency, f64 sharpness)
{
    return with_unit_power(filter(wave, frequency, sharpness).band);
}

Wave operator+(Wave one, const Wave& other)
{
    one.resize(std::max(one.size(), other.size()));
    for (std::size_t i = 0; i < other.size(); ++i) one[i] += other[i];
    return one;
}

Wave operator*(Wave one, const Wave& other)
{
    // A shorter second wave makes at() throw; of a longer one the rest is ignored.
    for (std::size_t i = 0; i < one.size(); ++i) one[i] *= other.at(i);
    return one;
}

Wave operator*(f64 factor, Wave wave)
{
    for (f64& value : wave) value *= factor;
    return wave;
}

Wave after(f64 seconds, Wave wave)
{
    wave.insert(wave.begin(), std::size_t(seconds * wave_rate), 0);
    return wave;
}

Wave saturated(Wave wave)
{
    for (f64& value : wave) value /= std::sqrt(1 + value * value);
    return wave;
}

static std::vector<s16> scaled(const Wave& wave, f64 middle)
{
    const auto [lowest, highest] = std::ranges::minmax(wave);
    // The side that goes further from the middle reaches 30000, the other keeps its proportion.
    // Some value must differ from the middle.
    const f64 factor = highest_value / std::max(highest - middle, middle - lowest);
    std::vector<s16> values;
    for (const f64 value : wave) values.push_back(s16(std::lround((value - middle) * factor)));
    return values;
}

// The mean as the middle takes out a constant offset, which would waste range.
std::vector<s16> as_loop(const Wave& wave) { return scaled(wave, std::reduce(wave.begin(), wave.end()) / f64(wave.size())); }

std::vector<s16> as_one_shot(Wave wave)
{
    // About 22 values of rise avoid a click. The fall takes the last quarter: of 4000 values,
    // those after 2999 sink, and the last is 0.
    constexpr f64 rise = 0.001 * wave_rate;
    const f64 fall = f64(wave.size()) / 4;
    for (std::size_t i = 0; i < wave.size(); ++i) wave[i] *= std::min({f64(i) / rise, f64(wave.size() - 1 - i) / fall, 1.0});
    return scaled(wave, 0);
}

}
