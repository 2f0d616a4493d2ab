/*
 * Mixes voices and echoes in floats on two buses, of which one goes through a low-pass filter and
 * the other merely waits as long. A sound frame starts from the rear channels that the previous
 * one filled, collects its voices, then sends the finished effects channel through the echoes, and
 * at last joins both buses for the output. The base volume is split between the buses by the
 * voices that left it. Rear channels, filter histories and the bright base live on from one sound
 * frame to the next, so the order of the calls matters.
 */
#include "audio/hires/hires_mix.h"

#include "audio/mixer.h"
#include "audio/output/filters.h"

namespace dravik {

using enum orvane::Channel;

constexpr f32 full_envelope = 0x1p31f;
constexpr f64 lowpass_cutoff = 0.243;  // in cycles for each sample: just below half the game's rate
constexpr f64 lowpass_shape = 7;

void HiresMix::Bus::start_frame(f32 rear_base)
{
    // What the previous sound frame sent to the rear is heard now, with opposite signs on the two
    // sides: a rear of 300 and a base of 20 give 320 and -320. After that the rear is emptied for
    // the voices to come.
    for (std::size_t i = 0; i < hires_samples; ++i) {
        channels[Left][i] = channels[Rear][i] + rear_base;
        channels[Right][i] = -channels[Left][i];
    }
    channels[Rear].fill(0);
}

std::array<f32, HiresMix::filter_size + hires_samples> HiresMix::Bus::behind_history(std::size_t side, f32 base)
{
    // Puts the end of the previous sound frame before this one, so that the filter can reach back,
    // and keeps this one's end for the next call. It changes the history, so it may run once for
    // each side and sound frame. The base is stored with the samples, and old samples keep the
    // base of their own time.
    std::array<f32, filter_size + hires_samples> samples;
    std::ranges::copy(histories[side], samples.begin());
    for (std::size_t i = 0; i < hires_samples; ++i) samples[filter_size + i] = channels[side][i] + base;
    std::ranges::copy(std::span(samples).last(filter_size), histories[side].begin());
    return samples;
}

// The finer rear channel of the previous task goes on, unless the game has put another in its place.
void HiresMix::start_task(const Samples& rear)
{
    if (rear == stored_rear) return;
    double_linearly(rear, filtered.channels[Rear]);
    // The replaced rear goes to the filtered bus as a whole. What the bright bus still holds
    // belongs to the old one and would sound beside it.
    bright.channels[Rear].fill(0);
}

void HiresMix::start_frame(const Levels& base, u32 stopped_voices, const orvane::MixState& state)
{
    // The trails still describe the previous sound frame here, in which the stopped voices last
    // played. voices.start_frame() below empties them, so it has to come last.
    const u32 stopped_high_voices = stopped_voices & voices.high_voices();
    for (std::size_t channel = 0; channel < bright_base.size(); ++channel)
        bright_base[channel] = next_base_volume(bright_base[channel], stopped_high_voices, state, channel);
    // A base of 500, of which bright voices left 200, gives 300 to this bus and 200 to the other.
    filtered.start_frame(f32(base[Rear] - bright_base[Rear]));
    bright.start_frame(f32(bright_base[Rear]));
    effects.fill(base[Effects]);
    voices.start_frame();
}

void HiresMix::send(const HiresSamples& samples, const VoiceBlock& voice, Bus& bus)
{
    for (std::size_t channel = 0; channel < channel_count; ++channel) {
        HiresSamples& sums = channel == Effects ? effects : bus.channels[channel];
        const f32 gain = f32(voice.envelope[channel]) / full_envelope;
        // The step is meant for one sample of the game, which is two here, so it is halved.
        const f32 step = f32(voice.envelope_step[channel]) / full_envelope / 2;
#pragma GCC ivdep
        for (int i = 0; i < int(hires_samples); ++i) sums.data()[i] += samples.data()[i] * (gain + f32(i) * step);
    }
}

// A voice that changes its bus is faded over, or it would click.
void HiresMix::add_voice(const VoiceBlock& voice)
{
    auto [samples, was_high, is_high] = voices.resample(voice);
    if (was_high != is_high) {
        HiresSamples leaving;
        // The old bus gets a share that falls from the whole voice towards nothing, and the new
        // one gets the rest, so both together are the voice unchanged.
        for (std::size_t i = 0; i < hires_samples; ++i) {
            leaving[i] = samples[i] * f32(hires_samples - i) / hires_samples;
            samples[i] -= leaving[i];
        }
        send(leaving, voice, bus_of(was_high));
    }
    send(samples, voice, bus_of(is_high));
}

void HiresMix::add_echoes(const TaskMemory& memory, const DelayLine& line, const FilterHistory& history)
{
    // Needs the effects of all voices, so it follows the last add_voice.
    const HiresSamples samples = echoes.process(memory, line, history, effects);
    for (const orvane::Channel side : {Left, Right})
        for (std::size_t i = 0; i < hires_samples; ++i) filtered.channels[side][i] += samples[i];
}

// The bright voices wait as long as the filter delays the others.
void HiresMix::finish_frame(const Levels& base, guest::Ptr<u32> buffer, const HiresOutput::Words& words)
{
    // The filter is symmetrical about tap 48, so its output for place i belongs to place i + 48 of
    // the joined samples. The bright bus is read at that same place, which keeps the two in time.
    // The output is 48 values late, or 24 samples of the game.
    constexpr std::size_t delay = filter_size / 2;
    static const auto output_lowpass = normalised_weights<filter_size>(
        [](f64 tap) { return sinc(2 * lowpass_cutoff * (tap - delay)) * kaiser(tap / delay - 1, lowpass_shape); });

    HiresOutput::Floats floats;
    for (const orvane::Channel side : {Left, Right}) {
        const auto to_filter = filtered.behind_history(side, f32(base[side] - bright_base[side]));
        const auto to_delay = bright.behind_history(side, f32(bright_base[side]));
        for (std::size_t i = 0; i < hires_samples; ++i)
            floats[2 * i + side] = weighted_sum(output_lowpass, &to_filter[i]) + to_delay[i + delay];
    }
    output.capture(buffer, words, floats);
}

}
