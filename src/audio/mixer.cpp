/*
 * Runs a task through its sound frames, while the Arithmetic that is passed in decides how voices
 * and filtered echoes are reckoned. For each sound frame the base volumes are brought up to date,
 * the channels are started from the previous rear, the voices are added, the echoes are read and
 * fed back, and left and right are written out. Base volumes, rear channel and filter history stay
 * in the Mixer between sound frames; load takes them from the first one's state and store puts
 * them into the last one's. If a finer mix is wanted, it is called beside these steps.
 */
#include "audio/mixer.h"

#include "audio/hires/hires_mix.h"

namespace dravik {

using enum orvane::Channel;

constexpr u32 max_frames = 64;  // more than half a second, which no game asks for at once

s32 next_base_volume(s32 volume, u32 stopped_voices, const orvane::MixState& state, std::size_t channel)
{
    constexpr s64 decay = 63568;  // of 65536
    // A voice that stops leaves its last sample in the base volume, which then fades, so the level
    // doesn't jump. A last sample of 1000 on a volume of 0 gives 969 in this sound frame and 939
    // in the next.
    for (int voice = 0; voice < orvane::max_voices; ++voice)
        if (stopped_voices >> voice & 1) volume += state.last_samples[voice][channel];
    return s32(volume * decay >> 16);
}

namespace {

class Mixer {
    const TaskMemory& memory;
    const Arithmetic& arithmetic;
    HiresMix* const hires;
    const MixerLog log;

    // These have no values until load has run: it fills the rear, and start_channels makes the
    // other channels from that.
    Channels channels;
    std::array<s32, channel_count> base_volumes;
    FilterHistory filter_history;

    Levels update_base_vol(u32 stopped_voices, const orvane::MixState& state);
    void start_channels(const Levels& base);
    guest::Ptr<u32> voice_stage(const orvane::SoundFrame& frame, orvane::MixState& state);
    void sfx_stage(const DelayLine& line);
    void interleave(const Levels& base, guest::Ptr<u32> output);

public:
    Mixer(const TaskMemory& memory, const Arithmetic& arithmetic, HiresMix* hires, MixerLog log)
        : memory(memory), arithmetic(arithmetic), hires(hires), log(log)
    {}

    void load(const orvane::MixState& state);
    void mix(const orvane::SoundFrame& frame);
    void store(orvane::MixState& state) const;
};

void Mixer::load(const orvane::MixState& state)
{
    for (std::size_t i = 0; i < channel_count; ++i) base_volumes[i] = state.base_high[i] << 16 | state.base_low[i];
    std::ranges::copy(state.rear, channels[Rear].begin());
    std::ranges::copy(state.filter_history, filter_history.begin());
    if (hires) hires->start_task(channels[Rear]);
}

void Mixer::store(orvane::MixState& state) const
{
    for (std::size_t i = 0; i < channel_count; ++i) {
        // The volume is stored in two halves, which load joins again: 70000 becomes 1 and 4464.
        state.base_high[i] = base_volumes[i] >> 16;
        state.base_low[i] = base_volumes[i];
    }
    std::copy(channels[Rear].begin(), channels[Rear].end(), state.rear);
    std::copy(filter_history.begin(), filter_history.end(), state.filter_history);
    if (hires) hires->finish_task(channels[Rear]);
}

Levels Mixer::update_base_vol(u32 stopped_voices, const orvane::MixState& state)
{
    Levels base;
    const auto before = base_volumes;
    for (std::size_t channel = 0; channel < channel_count; ++channel) {
        base_volumes[channel] = next_base_volume(base_volumes[channel], stopped_voices, state, channel);
        // Just the copy for this sound frame is cut to 16 bits. The volume itself keeps its full
        // value and fades from there.
        base[channel] = clamp16(base_volumes[channel]);
    }
    log.update_base_vol(stopped_voices, before, base_volumes);
    return base;
}

void Mixer::start_channels(const Levels& base)
{
    for (std::size_t i = 0; i < frame_samples; ++i) {
        // The rear is what the voices of the previous sound frame sent, so it is heard one sound
        // frame late. The sum is kept in 32 bits, since the negative of -32768 has no place in 16.
        // The bases of left and right are not added here but in interleave.
        const s32 rear = channels[Rear][i] + base[Rear];
        channels[Left][i] = clamp16(rear);
        channels[Right][i] = clamp16(-rear);
    }
    channels[Rear].fill(0);
    channels[Effects].fill(base[Effects]);
}

// Gives the place of the output, which the last voice names.
guest::Ptr<u32> Mixer::voice_stage(const orvane::SoundFrame& frame, orvane::MixState& state)
{
    // Without a first segment in the first voice nothing is mixed, and last_samples stays as it
    // was. The output is still written, from the rear, the base and the echoes.
    if (frame.voices[0].segments[0].first_bytes == 0) return log.skip_voices(), frame.voices[0].output;
    for (int i = 0; i < orvane::max_voices; ++i) {
        VoiceBlock voice = read_voice(memory, frame.voices[i]);
        if (frame.voice_count & orvane::named_voices) voice.name = frame.voices[i].name;
        if (hires) hires->add_voice(voice);
        const Levels last = arithmetic.mix_voice(voice, channels);
        // Kept for the sound frame in which this voice is stopped, when next_base_volume adds it
        // to the base.
        std::copy(last.begin(), last.end(), state.last_samples[i]);
        log.mix_voice(i, frame.voices[i], voice, last);
        // Checked after mixing, since the voice that names the output is heard too. If none does,
        // the caller writes no output.
        if (const guest::Ptr<u32> output = frame.voices[i].output) return output;
    }
    return nullptr;
}

void Mixer::sfx_stage(const DelayLine& line)
{
    // Has to come before line.write, because it compares the game's ring with what the mixer left
    // there, and before filter_history is replaced.
    if (hires) hires->add_echoes(memory, line, filter_history);

    Echoes all{};
    // The old echoes lie right before the new ones, so that the feedback filter can reach back
    // over the border between two sound frames.
    std::ranges::copy(filter_history, all.begin());
    const std::span echoes = std::span(all).last<frame_samples>();
    for (const DelayLine::Tap& tap : line.taps()) {
        Samples delayed;
        line.read(memory, tap.start, delayed);
        // Adding 0x4000 rounds to the nearest: a sample of 3 at a gain of 0x4000 gives 2, where
        // the bare shift would give 1. The sum is cut after each tap, so the order of the taps can
        // matter.
        for (std::size_t i = 0; i < frame_samples; ++i)
            echoes[i] = clamp16(echoes[i] + ((delayed[i] * tap.gain + 0x4000) >> 15));
    }
    // The feedback below still finds the older echoes in all, so they can be replaced here.
    std::ranges::copy(echoes.last(filter_history.size()), filter_history.begin());

    for (const orvane::Channel side : {Left, Right})
        for (std::size_t i = 0; i < frame_samples; ++i) channels[side][i] = clamp16(channels[side][i] + echoes[i]);
    arithmetic.feed_back(line, all, channels[Effects]);
    // Written after all taps are read. The effects now hold the base, what the voices sent and the
    // filtered echoes, and later sound frames hear them as echoes.
    line.write(memory, channels[Effects]);
    if (hires) hires->note_written(line, channels[Effects]);
}

void Mixer::interleave(const Levels& base, guest::Ptr<u32> output)
{
    log.interleave(output.address);
    std::array<u32, frame_samples> words;
    for (std::size_t i = 0; i < frame_samples; ++i)
        words[i] = stereo_word(clamp16(channels[Left][i] + base[Left]), clamp16(channels[Right][i] + base[Right]));
    memory.write<u32>(output.address, words);
    // The finer mix is stored under the address where the transfer really begins, which the memory
    // may have moved, since it is looked up by address when the buffer is played.
    if (hires) hires->finish_frame(base, guest::Ptr<u32>(guest::memory_start + memory.transfer_start(output.address)), words);
}

void Mixer::mix(const orvane::SoundFrame& frame)
{
    orvane::MixState& state = memory.record(frame.state);
    // Comes before voice_stage, which overwrites the last samples that the stopped voices left in
    // the state. The finer mix reads them too, so its start_frame also stands before that.
    const Levels base = update_base_vol(frame.stopped_voices, state);
    start_channels(base);
    if (hires) hires->start_frame(base, frame.stopped_voices, state);
    const guest::Ptr<u32> output = voice_stage(frame, state);
    log.add_echoes(memory, frame);
    if (const std::optional<DelayLine> line = read_delay_line(memory, frame)) sfx_stage(*line);
    // Without an output the sound frame isn't heard, but the base, the rear and the delay line
    // have moved on all the same.
    if (output) interleave(base, output);
}

}

void mix_task(const TaskMemory& memory, const AudioTask& task, const Arithmetic& arithmetic, HiresMix* hires, MixerLog log)
{
    log.start_task(task.frames.address, task.frame_count);
    const u32 count = std::min(task.frame_count, max_frames);
    // Without a sound frame there is no state to load, and count - 1 below would wrap.
    if (count == 0) return;
    Mixer mixer(memory, arithmetic, hires, log);
    mixer.load(memory.record(memory.record(task.frames).state));
    for (u32 i = 0; i < count; ++i) mixer.mix(memory.record(task.frames + i));
    // Goes by count and not by the task's own number, so the state lands in the last sound frame
    // that was mixed.
    mixer.store(memory.record(memory.record(task.frames + (count - 1)).state));
}

}
