/*
 * Mixes a task in plain integer arithmetic. mix_task drives the work and calls back into the two
 * methods here: one resamples a voice once and sends the result to the channels along their
 * envelopes, the other adds filtered echoes to the effects channel.
 */
#include "audio/high_level_mixer.h"

namespace dravik {

static Samples resample(const VoiceBlock& voice)
{
    Samples samples;
    int position = voice.start;
    u32 fraction = voice.fraction;
    for (s16& sample : samples) {
        position += int(fraction >> 16);
        if (position >= voice.end) position += voice.restart - voice.end;
        const s16* const taps = voice.taps_at(position);
        const auto& weights = orvane::resample_lut[VoiceBlock::row_of(fraction)];
        s16 sum = 0;
        for (std::size_t tap = 0; tap < VoiceBlock::tap_count; ++tap) sum = clamp16(sum + (taps[tap] * weights[tap] >> 15));
        sample = sum;
        // Keeps the part below one sample and adds the step; the next round moves the position by
        // the whole part. With a step of 0x18000 from fraction 0, the position goes on by 1 and
        // then by 2.
        fraction = u16(fraction) + voice.step;
    }
    return samples;
}

// Gives the last sample that was added.
static s16 send(const Samples& samples, s32 envelope, s32 step, Samples& channel)
{
    if (envelope == 0 && step == 0) return 0;
    // The upper half of the envelope is a gain in parts of 32768: at 0x40000000 a sample of 1000
    // adds 500.
    const auto share = [&](std::size_t i) { return samples[i] * ((envelope + s32(i) * step) >> 16) >> 15; };
    for (std::size_t i = 0; i < frame_samples; ++i) channel[i] = clamp16(channel[i] + share(i));
    return clamp16(share(frame_samples - 1));
}

namespace {

class HighLevelArithmetic : public Arithmetic {
    Levels mix_voice(const VoiceBlock& voice, Channels& channels) const override
    {
        const Samples samples = resample(voice);
        Levels last;
        for (std::size_t i = 0; i < channel_count; ++i)
            last[i] = send(samples, voice.envelope[i], voice.envelope_step[i], channels[i]);
        return last;
    }

    void feed_back(const DelayLine& line, const Echoes& echoes, Samples& effects) const override
    {
        for (std::size_t i = 0; i < frame_samples; ++i) {
            // Four products that can each come near 2^30 don't fit into 32 bits together.
            s64 sum = 0;
            for (std::size_t tap = 0; tap < line.filter.size(); ++tap) sum += line.filter_weight(tap) * echoes[i + 1 + tap];
            effects[i] = clamp16(effects[i] + (sum >> 15));
        }
    }
};

}

void orvane_v1_task(u8* memory, const AudioTask& task, HiresMix* hires, MixerLog log)
{
    mix_task(TaskMemory(memory), task, HighLevelArithmetic(), hires, log);
}

}
