/*
 * Keeps a second delay ring in floats, with two values for each sample of the game's ring, and
 * makes the finer echoes from it. Before a sound frame is processed, the samples that its taps
 * will read are compared with the mirror of what the mixer wrote. If they differ, or the ring has
 * moved or changed its length, the finer ring is built anew from the game's samples. The mirror
 * has to be told of what the mixer writes, or a later comparison fails and the finer ring is lost.
 */
#include "audio/hires/hires_echoes.h"

#include <cmath>

namespace dravik {

constexpr std::array half_step_taps{-0.0997275f, 0.5997275f, 0.5997275f, -0.0997275f};
constexpr f32 inaudible = 1e-9f;  // an echo ends here, long before its numbers become slow to reckon with

void double_linearly(std::span<const s16> samples, std::span<f32> doubled)
{
    // The last sample stands in for its own next one: 10, 20 becomes 10, 15, 20, 20.
    for (std::size_t i = 0; i < samples.size(); ++i) {
        doubled[2 * i] = samples[i];
        doubled[2 * i + 1] = f32(samples[i] + samples[std::min(i + 1, samples.size() - 1)]) / 2;
    }
}

bool HiresEchoes::is_in_step(const TaskMemory& memory, const DelayLine& line) const
{
    // The mirror begins empty and a line's length is never 0, so the first sound frame always
    // takes over.
    if (line.address != address || line.length != mirror.size()) return false;
    for (const DelayLine::Tap& tap : line.taps()) {
        Samples delayed;
        line.read(memory, tap.start, delayed);
        for (std::size_t i = 0; i < frame_samples; ++i)
            if (delayed[i] != mirror[(tap.start + i) % line.length]) return false;
    }
    return true;
}

void HiresEchoes::take_over(const TaskMemory& memory, const DelayLine& line, const FilterHistory& history)
{
    address = line.address;
    mirror.resize(line.length);
    line.read(memory, 0, mirror);
    ring.assign(2 * line.length, 0);
    for (std::size_t i = 0; i < line.length; ++i) {
        // Even places take the game's samples, odd ones a value between two of them, from four
        // neighbours around the ring: at length 10, place 1 comes from samples 9, 0, 1 and 2. The
        // weights add up to 1, so a constant level is kept.
        ring[2 * i] = mirror[i];
        for (std::size_t tap = 0; tap < half_step_taps.size(); ++tap)
            ring[2 * i + 1] += half_step_taps[tap] * mirror[(i + line.length - 1 + tap) % line.length];
    }
    double_linearly(std::span(history).last(history_size / 2), filter_history);
}

void HiresEchoes::feed_back(const DelayLine& line, const HiresSamples& echoes, const HiresSamples& sent)
{
    std::array<f32, history_size + hires_samples> all;
    std::ranges::copy(echoes, std::ranges::copy(filter_history, all.begin()).out);
    for (std::size_t i = 0; i < hires_samples; ++i) {
        f32 sum = sent[i];
        // The filter's taps are one game sample apart, so two places here. For the first value
        // they are places 0, 2, 4 and 6, and place 6 is the first echo of this sound frame, right
        // behind the six of history.
        for (std::size_t tap = 0; tap < line.filter.size(); ++tap)
            sum += f32(line.filter_weight(tap)) / full_scale * all[i + 2 * tap];
        ring[(2 * line.position + i) % ring.size()] =
            std::abs(sum) < inaudible ? 0 : std::clamp(sum, -full_scale, full_scale - 1);
    }
    std::ranges::copy(std::span(all).last(history_size), filter_history.begin());
}

HiresSamples HiresEchoes::process(const TaskMemory& memory, const DelayLine& line, const FilterHistory& history,
                                  const HiresSamples& sent)
{
    if (!is_in_step(memory, line)) take_over(memory, line, history);
    HiresSamples echoes{};
    // All taps are read before feed_back writes, as in the 16-bit mix. A delay shorter than a
    // sound frame thus still hears what the ring held before.
    for (const DelayLine::Tap& tap : line.taps())
        for (std::size_t i = 0; i < hires_samples; ++i)
            echoes[i] += ring[(2 * tap.start + i) % ring.size()] * (tap.gain / full_scale);
    feed_back(line, echoes, sent);
    return echoes;
}

void HiresEchoes::note_written(const DelayLine& line, const Samples& samples)
{
    // Comes after process, which gives the mirror its length; with an empty one the remainder
    // would divide by zero.
    for (std::size_t i = 0; i < frame_samples; ++i) mirror[(line.position + i) % mirror.size()] = samples[i];
}

}
