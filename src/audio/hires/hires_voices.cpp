/*
 * Resamples a voice through a filter that needs many samples on either side of the place that is
 * heard. The samples to come are first laid out in the window in the order of playing, then the
 * remembered past is put before them; the search for that past compares the samples just laid out,
 * so the order can't be changed. Each voice leaves a trail with its end for the next sound frame.
 * start_frame turns the trails of the finished sound frame into the previous ones, and must run
 * once before the first voice.
 */
#include "audio/hires/hires_voices.h"

#include "audio/output/filters.h"

#include <cmath>

namespace dravik {

constexpr u32 one_sample = 0x10000;
constexpr int usual_reach = 8;
constexpr f64 window_shape = 5;

// As on the console, a position names the sample before the one that is heard. The samples begin at position 0.
static HiresSamples interpolate(const f32* samples, u32 position, u32 step)
{
    static const PolyphaseFilter<2 * usual_reach> sinc_phase_table(0.5, window_shape);
    HiresSamples result;
    for (f32& value : result) {
        // The sixteen taps go from 6 samples before the position to 9 after it. The heard sample,
        // one after the position, is thus the eighth, with seven before it and eight behind.
        const f32* const taps = samples + position / one_sample + 2 - usual_reach;
        value = weighted_sum(sinc_phase_table.weights_at(f32(position % one_sample) / one_sample), taps);
        position += step;
    }
    return result;
}

static f32 windowed_sinc(f32 distance)
{
    constexpr std::size_t resolution = 256, size = usual_reach * resolution;
    static const auto sinc_lut = [] {
        std::array<f32, size + 1> table;
        for (std::size_t i = 0; i <= size; ++i) table[i] = f32(sinc(f64(i) / resolution) * kaiser(f64(i) / size, window_shape));
        return table;
    }();
    const f32 place = std::abs(distance) * resolution;
    const std::size_t i = std::size_t(place);
    // The table has one entry more than size, so that i + 1 is inside it even for the last i. From
    // a distance of 8 on the weight is 0.
    return i < size ? std::lerp(sinc_lut[i], sinc_lut[i + 1], place - f32(i)) : 0;
}

// A voice that is played faster than the mix has tones that the mix can't hold. A stretched filter takes them out.
static HiresSamples decimate(const f32* samples, u32 position, u32 step, f32 max_stretch)
{
    // A step of 0x20000 stretches the filter to twice its width, with a reach of 16. The limit
    // keeps the reach within the past that the window holds; without it a fast voice would read
    // before the window's beginning.
    const f32 stretch = std::min(f32(step) / one_sample, max_stretch);
    const int reach = int(std::ceil(usual_reach * stretch));
    HiresSamples result;
    for (f32& value : result) {
        const f32* const heard = samples + position / one_sample + 1;
        const f32 fraction = f32(position % one_sample) / one_sample;
        f32 sum = 0, total_weight = 0;
        for (int tap = 1 - reach; tap <= reach; ++tap) {
            const f32 weight = windowed_sinc((f32(tap) - fraction) / stretch);
            sum += heard[tap] * weight;
            total_weight += weight;
        }
        // A stretched filter has more weights, whose sum is no longer near 1. Dividing by it keeps
        // the level.
        value = sum / total_weight;
        position += step;
    }
    return result;
}

void HiresVoices::gather(const VoiceBlock& voice, std::size_t count)
{
    window.resize(max_reach + count);
    int position = voice.start, end = voice.end, last = voice.last;
    for (f32& sample : std::span(window).last(count)) {
        // With end 100 and restart 20 the positions go 98, 99, 20, 21. A voice that restarts in
        // the same segment may jump again and again; one that goes on to segment 1 gets an end
        // that it can't reach.
        if (position >= end) {
            position += voice.restart - end;
            if (voice.restarts_in_segment_1) {
                end = std::numeric_limits<int>::max();
                last = voice.last_of_segment_1;
            }
        }
        // The position goes on even when the last sample is repeated, so a jump still comes at its
        // proper time.
        sample = *voice.taps_at(std::min(position++, last));
    }
}

const HiresVoices::Trail* HiresVoices::recall_past(const VoiceBlock& voice)
{
    const auto trail = std::ranges::find_if(previous_trails, [&](const Trail& trail) {
        if (voice.name) return trail.name == voice.name;
        // Without a name, a voice is the same if its fraction and first samples are those that the
        // trail foretold.
        return trail.next_fraction == voice.fraction &&
               std::equal(trail.next_samples.begin(), trail.next_samples.end(), &window[max_reach]);
    });
    for (std::size_t i = 0; i < max_reach; ++i) {
        // A voice without a trail takes its past from the samples before its start, and repeats
        // the first one where there are no more.
        const int position = std::clamp(voice.start - int(max_reach - i), voice.first, voice.last);
        window[i] = trail != previous_trails.end() ? trail->past[i] : *voice.taps_at(position);
    }
    return trail != previous_trails.end() ? &*trail : nullptr;
}

void HiresVoices::start_frame()
{
    std::swap(previous_trails, trails);
    trails.clear();
}

u32 HiresVoices::high_voices() const
{
    u32 voices = 0;
    // The bits follow the order in which the voices were resampled, and the mixer's bits for
    // stopped voices have to use the same order.
    for (std::size_t i = 0; i < trails.size(); ++i) voices |= u32(trails[i].is_high) << i;
    return voices;
}

HiresVoice HiresVoices::resample(const VoiceBlock& voice)
{
    const u32 next_position = voice.fraction + u32(frame_samples) * voice.step;
    const std::size_t played = next_position / one_sample;
    // The filter reads up to 33 samples after the position, and the position reaches played at
    // most. So 34 are needed from there on.
    gather(voice, played + max_reach + 2);
    const Trail* const before = recall_past(voice);

    Trail& trail = trails.emplace_back();
    trail.name = voice.name;
    trail.is_high = voice.step > one_sample;
    trail.next_fraction = u16(next_position);
    // The next sound frame begins at window[max_reach + played]. The past is what lies right
    // before that place, and next_samples what lies from it on.
    std::copy_n(&window[played], max_reach, trail.past.begin());
    std::copy_n(&window[played + max_reach], trail.next_samples.size(), trail.next_samples.begin());

    // A step of 0x18000 halves to 0xC000 and is interpolated. One of 0x30000 halves to 0x18000,
    // more than a sample for each value, and is decimated.
    const u32 step = voice.step / 2;
    const f32* const samples = &window[max_reach];
    // A voice that begins has no earlier bus, so both flags are given the same value and nothing
    // is faded.
    return {step <= one_sample ? interpolate(samples, voice.fraction, step)
                               : decimate(samples, voice.fraction, step, max_reach / usual_reach),
            before ? before->is_high : trail.is_high, trail.is_high};
}

}
