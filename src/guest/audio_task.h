// An audio task as it lies in the game's memory: the game's sound library writes it, the mixer in src/audio reads it.
// The task's data pointer names the first of its sound frames, its data size counts them. Of every address the mixer
// takes the low 24 bits. Positions and lengths count 16-bit samples unless they are called bytes.
#pragma once

#include "guest/memory.h"

#include <array>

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
    Small<u16> end_point;       // from the first sample of segment 0; an ADPCM frame that is passed over doesn't count
    Small<u16> restart_point;   // where playing goes on from there, counted in the same way
    Small<u16> name;            // the same for as long as one sound goes on, if the sound frame has named_voices
    Small<u16> start_offset;    // added to skip[0]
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
    Small<u16> unused_gains[2];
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

constexpr u16 named_voices = 0x8000;  // our library names them, mods that write tasks needn't

struct SoundFrame {
    Small<u16> voice_count;  // the mixer reads only whether it has named_voices
    Small<u16> delay_block;  // the frame's place in the delay line, in sound frames
    u32 stopped_voices;      // a bit for each voice of the previous sound frame that was cut off
    Ptr<MixState> state;
    Ptr<EffectSettings> effects;  // may be missing
    Voice voices[max_voices];
};
static_assert(sizeof(SoundFrame) == 0xA10);

// A voice is played through four taps. Row r serves the places from r/64 to (r + 1)/64 of the way from the second tap to
// the third. The data of the task's microcode hold such a table at resample_lut_place.
using ResampleLut = std::array<std::array<s16, 4>, 64>;
constexpr u32 resample_lut_place = 0x28;
inline constexpr ResampleLut resample_lut = [] {
    ResampleLut rows{
        {{3129, 26285, 3398, -33},   {2873, 26262, 3679, -40},   {2628, 26217, 3971, -48},   {2394, 26150, 4276, -56},
         {2173, 26061, 4592, -65},   {1963, 25950, 4920, -74},   {1764, 25817, 5260, -84},   {1576, 25663, 5611, -95},
         {1399, 25487, 5974, -106},  {1233, 25291, 6347, -118},  {1077, 25075, 6732, -130},  {932, 24838, 7127, -143},
         {796, 24583, 7532, -156},   {671, 24309, 7947, -170},   {554, 24016, 8371, -184},   {446, 23706, 8804, -198},
         {347, 23379, 9246, -212},   {257, 23036, 9696, -226},   {174, 22678, 10153, -240},  {99, 22304, 10618, -254},
         {31, 21917, 11088, -268},   {-30, 21517, 11564, -280},  {-84, 21104, 12045, -293},  {-132, 20679, 12531, -304},
         {-173, 20244, 13020, -314}, {-210, 19799, 13512, -323}, {-241, 19345, 14006, -330}, {-267, 18882, 14501, -336},
         {-289, 18413, 14997, -340}, {-306, 17937, 15493, -341}, {-320, 17456, 15988, -340}, {-330, 16970, 16480, -337}}};
    for (std::size_t r = 0; r < rows.size() / 2; ++r) rows[63 - r] = {rows[r][3], rows[r][2], rows[r][1], rows[r][0]};
    return rows;
}();

}
