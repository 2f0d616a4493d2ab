#include "audio/output/output_path.h"

#include "base/log.h"

#include <cinttypes>
#include <cmath>

namespace dravik {

constexpr u32 min_game_rate = 4000, max_game_rate = 96000;  // a mod may ask for any
constexpr f64 full_gain = 0.5;                              // leaves room for a mix that isn't clipped to 16 bits
constexpr f64 latency_smoothing = 1.0 / 32;
constexpr f64 drift_per_millisecond = 200, max_drift = 10000;  // in millionths

OutputPath::OutputPath(const SoundOptions& options, HiresOutput& hires) : hires(hires)
{
    if (!options.audio_dump.empty()) audio_dump.emplace(options.audio_dump, WavDump::Format::Float);
    if (!options.output_dump.empty()) output_dump.emplace(options.output_dump, WavDump::Format::Pcm16);
}

bool OutputPath::follow_rate(const Conditions& conditions)
{
    const u32 rate = std::clamp(conditions.game_rate, min_game_rate, max_game_rate) * (conditions.high_quality ? 2 : 1);
    if (std::exchange(input_rate, rate) == rate) return false;
    resampler.set_rates(rate, output_rate);
    base::log("[audio] frequency %u Hz", rate);
    return true;
}

void OutputPath::convert(std::span<const u32> frames, bool high_quality)
{
    input.clear();
    if (high_quality) hires.process(frames, input);
    else
        for (const u32 frame : frames) input.insert(input.end(), {f32(left_sample(frame)), f32(right_sample(frame))});
    for (f32& sample : input) {
        recent.peak = std::max(recent.peak, std::abs(sample));
        sample /= full_scale;
    }
    ++totals.buffers;
    totals.samples += input.size();
}

// The game keeps to the PC's clock, the device to one of its own. A queue that grows is played a little faster.
void OutputPath::correct_drift(u32 queued_frames)
{
    const f64 latency = queued_frames * 1000.0 / output_rate;
    smoothed_latency += (latency - smoothed_latency) * latency_smoothing;
    const f64 drift = std::clamp((smoothed_latency - target_latency) * drift_per_millisecond, -max_drift, max_drift);
    resampler.set_drift_ppm(s32(drift));

    totals.drained += drift > 0;
    totals.found_empty += queued_frames == 0;
    ++recent.buffers;
    recent.latency_sum += latency;
    recent.longest_latency = std::max(recent.longest_latency, latency);
}

// A step would click, so any change takes 3 ms. Gives how much of it is done.
static f32 progress_at(std::size_t sample)
{
    constexpr f32 fade = 2 * 3 * OutputPath::output_rate / 1000;
    return std::min(f32(sample) / fade, 1.0f);
}

static void change_gain(std::span<f32> samples, f32 before, f32 after)
{
    for (std::size_t i = 0; i < samples.size(); ++i) samples[i] *= std::lerp(before, after, progress_at(i));
}

// Another rate comes with another mix, which is not quite where the last one was.
void OutputPath::join()
{
    if (output.empty()) return;
    const std::array gaps{last_frame[0] - output[0], last_frame[1] - output[1]};
    for (std::size_t i = 0; i < output.size(); ++i) output[i] += gaps[i % 2] * (1 - progress_at(i));
}

std::span<const f32> OutputPath::process(std::span<const u32> frames, const Conditions& conditions)
{
    const std::lock_guard lock(mutex);
    const bool begins_anew = follow_rate(conditions);
    convert(frames, conditions.high_quality);
    if (audio_dump) audio_dump->append(input, input_rate);

    correct_drift(conditions.queued_frames);
    output.clear();
    resampler.process(input, output);
    const f32 gain = f32(conditions.volume / 100 * full_gain);
    change_gain(output, std::exchange(last_gain, gain), gain);
    if (begins_anew) join();
    if (!output.empty()) std::copy_n(output.end() - 2, 2, last_frame.begin());
    limiter.process(output);
    if (output_dump) output_dump->append(output, output_rate);

    if (conditions.queued_frames == 0) follow_gap();
    if (conditions.queued_frames > output_rate * most_latency / 1000) catch_up();
    return output;
}

// A queue that has run dry is filled at once: the drift would take seconds.
void OutputPath::follow_gap()
{
    constexpr std::size_t full_queue = 2 * std::size_t(output_rate * target_latency / 1000);
    change_gain(output, 0, 1);
    if (output.size() < full_queue) output.insert(output.begin(), full_queue - output.size(), 0);
}

// Leaves out half of the frames. What is left fades from their beginning to their end, and so has no step on either side.
void OutputPath::catch_up()
{
    const std::size_t kept = output.size() / 4 * 2, left_out = output.size() - kept;
    for (std::size_t i = 0; i < kept; ++i) output[i] = std::lerp(output[i], output[left_out + i], f32(i) / f32(kept));
    output.resize(kept);
}

void OutputPath::print_report()
{
    const std::lock_guard lock(mutex);
    base::log("  audio: %u buffers, %" PRIu64 " samples, peak %ld", totals.buffers, totals.samples, std::lround(recent.peak));
    base::log("  audio queue: mean %.1f ms, max %.1f ms; of %u buffers, %u drained, %u found it empty",
              recent.latency_sum / std::max(recent.buffers, 1u), recent.longest_latency, totals.buffers, totals.drained,
              totals.found_empty);
    recent = {};

    const OutputLimiter::Statistics& limited = limiter.statistics();
    base::log("  limiter: engaged %" PRIu64 " times, %" PRIu64 " of %" PRIu64 " frames (%.3f%%), lowest gain %.2f dB",
              limited.times_engaged, limited.limited_frames, limited.frames,
              100 * f64(limited.limited_frames) / f64(std::max<u64>(limited.frames, 1)), 20 * std::log10(limited.lowest_gain));
    const HiresOutput::Statistics finer = hires.statistics();
    base::log("  orvane hi-res: %" PRIu64 " frames played, %" PRIu64 " without a match", finer.played, finer.without_match);
}

}
