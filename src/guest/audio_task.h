// An audio task as it lies in the game's memory: the game's sound library writes it, the mixer in src/audio reads it.
// The task's data pointer names the first of its sound frames, its data size counts them. Of every address the mixer
// takes the low 24 bits. Positions and lengths count 16-bit samples unless they are called bytes.
#pragma once

#include "guest/memory.h"

namespace orvane {

using guest::Ptr;
using guest::Small;

constexpr int frame_samples = 192;  // of each channel
constexpr int max_voices = 32;
constexpr int voice_samples = 512;  // both segments of a voice share a buffer of this size
constexpr int max_taps = 8;
constexpr u32 sample_block_bytes = 1536;  // samples from the cartridge are kept in blocks of this size

// Where a voice is sent. The rear reaches the left side in phase and the right side inverted, one sound frame late.
enum Channel { Left, Right, Rear, Effects };
constexpr int channel_count = 4;

constexpr int adpcm_frame_samples = 32;

// Two ADPCM frames. Each can be decoded without those before it.
struct AdpcmGroup {
    Small<s16> first_samples[2][2];
    Small<u8> codes[2][16];  // codebook entry and right shift, then 30 residuals; four bits each, the high ones first
};
static_assert(sizeof(AdpcmGroup) == 40);

// For each entry, how the older and the newer of two samples weigh in the eight that follow. 2048 is 1.
struct AdpcmCodebook {
    Small<s16> entries[8][2][8];
};
static_assert(sizeof(AdpcmCodebook) == 256);

// Sample data in up to two pieces, which the mixer joins.
struct SampleSource {
    u32 first, second;  // addresses; the second is 0 where there is none
    Small<u16> first_bytes, second_bytes;
};

constexpr u16 pitch_one = 0x1000;             // one source sample for each output sample
constexpr u16 restart_in_segment_1 = 0x8000;  // a flag in restart_point

// Segment 0 holds the samples from the voice's position on, segment 1 those from the start of its loop.
struct Voice {
    s32 envelope[channel_count];       // the upper half is the gain, 32768 being 1
    s32 envelope_step[channel_count];  // added after each output sample
    Small<u16> fraction;               // of a source sample, at the start
    Small<u16> pitch;
    SampleSource segments[2];   // no first_bytes in segment 0 of the first voice: the sound frame has no voices
    Small<u8> adpcm_frames[2];  // of each segment; none in segment 0 means 16-bit samples
    Small<u8> skip[2];          // samples to pass over; with ADPCM, 32 and more pass over the first frame of the group
    u32 format_word;            // ADPCM: the address of the codebook; else see pcm_counts
    Ptr<u32> output;            // only the last voice of a sound frame has it: left samples in the upper halves
    Small<u16> end_point;       // counted from the start of segment 0; playing goes on at the restart point
    Small<u16> restart_point;
    Small<u16> end_fraction;  // not read by the mixer
    Small<u16> start_offset;  // added to skip[0]
};
static_assert(sizeof(Voice) == 0x50);

// The format word of a voice of 16-bit samples: how many each segment holds beyond its skip; 0 for no segment 1.
constexpr u32 pcm_counts(u32 segment_0, u32 segment_1) { return segment_0 << 16 | (segment_1 & 0xFFFF); }

// Echoes: taps on a ring of samples, fed back into it through a filter.
struct EffectSettings {
    Ptr<s16> delay_line;
    u32 length;
    Small<u16> tap_count;
    Small<s16> filter_gain;
    u32 tap_delays[max_taps];
    Small<s16> tap_gains[max_taps];
    GAP(0x3C, 0x40)
    Small<s16> filter[4];
};
static_assert(sizeof(EffectSettings) == 72);

// What the mixer carries from one task to the next. The library only zeroes it.
struct MixState {
    Small<s16> last_samples[max_voices][channel_count];
    Small<u16> base_high[channel_count], base_low[channel_count];  // levels that stopped voices left behind, dying away
    Small<s16> rear[frame_samples];
    Small<s16> filter_history[4];
};
static_assert(sizeof(MixState) == 664);

struct SoundFrame {
    Small<u16> voice_count;  // not read by the mixer
    Small<u16> delay_block;  // the frame's place in the delay line, in sound frames
    u32 stopped_voices;      // a bit for each voice of the previous sound frame that was cut off
    Ptr<MixState> state;
    Ptr<EffectSettings> effects;  // may be missing
    Voice voices[max_voices];
};
static_assert(sizeof(SoundFrame) == 0xA10);

}
