// Audio tasks laid out by hand, and a console that plays them on a device with a clock of its own.
#pragma once

#include "audio/output/output_path.h"
#include "audio/task_mixer.h"

#include <cmath>
#include <cstring>
#include <numbers>

using namespace dravik;
using enum orvane::Channel;
using guest::Ptr;

constexpr u32 game_rate = 22050;
constexpr s32 half_gain = 0x4000 << 16;

constexpr Ptr<orvane::SoundFrame> frames{0x80100000};
constexpr Ptr<orvane::MixState> state{0x80200000};
constexpr Ptr<orvane::EffectSettings> effects{0x80201000};
constexpr Ptr<orvane::AdpcmCodebook> codebook{0x80202000};
constexpr u32 microcode_data = 0x80203000;
constexpr Ptr<u32> output{0x80204000};
constexpr Ptr<s16> delay_line{0x80210000}, recording{0x80300000};

inline void start_console()
{
    guest::start_memory();
    const Ptr<s16> table{microcode_data + orvane::resample_lut_place};
    for (u32 i = 0; i < 256; ++i) table[i] = orvane::resample_lut[i / 4][i % 4];
}

inline AudioTask task_of(u32 frame_count) { return {frames, frame_count, microcode_data}; }

inline f64 wave(f64 hertz, f64 index, f64 rate = game_rate) { return std::sin(2 * std::numbers::pi * hertz * index / rate); }

inline void record_tone(f64 hertz, u32 count, f64 peak = 16000)
{
    for (u32 i = 0; i < count; ++i) recording[i] = std::lround(peak * wave(hertz, i));
}

// Without voices so far.
inline orvane::SoundFrame& new_frame(u32 index = 0, Ptr<u32> buffer = output)
{
    orvane::SoundFrame& frame = frames[index];
    std::memset(static_cast<void*>(&frame), 0, sizeof frame);
    frame.state = state;
    frame.voices[0].output = buffer;
    return frame;
}

// The position has 16 bits behind the point. As from the game, the voice gets only the samples that it needs.
inline orvane::Voice& add_voice(orvane::SoundFrame& frame, u64 position = 0, u16 pitch = orvane::pitch_one,
                                Ptr<s16> samples = recording)
{
    const u16 index = frame.voice_count;
    frame.voice_count += 1;
    orvane::Voice& voice = frame.voices[index];
    if (index != 0) voice.output = std::exchange(frame.voices[index - 1].output, nullptr);
    const u32 first = u32(position >> 16), skip = first % 4;
    const u32 count = (pitch * u32(frame_samples) + orvane::pitch_one - 1) / orvane::pitch_one + 6;
    voice.envelope[Left] = half_gain;
    voice.fraction = u16(position);
    voice.pitch = pitch;
    voice.segments[0].first = (samples + (first - skip)).address;
    voice.segments[0].first_bytes = (skip + count + 3) / 4 * 8;
    voice.skip[0] = skip;
    voice.format_word = orvane::pcm_counts(count, 0);
    voice.end_point = 0x4000;
    return voice;
}

inline u64 position_after(u32 frame_count, u16 pitch) { return u64(frame_count) * frame_samples * pitch << 4; }

// The game hands over a buffer for each sound frame that its clock says has been played, once in a retrace.
struct Playback {
    HiresOutput hires;
    OutputPath path{{}, hires};
    f64 queued = 0, due = 0;  // frames at the device and of the game
    f64 latency = 0;          // in milliseconds: how long the last second's buffers waited at the device
    f64 longest_latency = 0;
    u32 gaps = 0;

    // The device's clock runs so much faster than the game's.
    void retrace(f64 device_speed, f64 seconds = 1.0 / 60)
    {
        const f64 played = OutputPath::output_rate * device_speed * seconds;
        gaps += queued != 0 && played > queued;
        queued = std::max(queued - played, 0.0);
        for (due += game_rate * seconds; due >= frame_samples; due -= frame_samples) {
            const f64 wait = queued * 1000 / OutputPath::output_rate;
            latency += (wait - latency) * frame_samples / game_rate;
            longest_latency = std::max(longest_latency, wait);
            queued += f64(path.process({&*output, frame_samples}, {game_rate, true, 100, u32(queued)}).size() / 2);
        }
    }
};
