// Voices at twice the game's rate, through a windowed sinc in the place of the console's four taps.
#pragma once

#include "audio/voice_block.h"

#include <vector>

namespace dravik {

constexpr std::size_t hires_samples = 2 * frame_samples;
using HiresSamples = std::array<f32, hires_samples>;  // in the scale of 16-bit samples, but without their limits

struct HiresVoice {
    HiresSamples samples;
    bool was_high, is_high;  // above its own pitch, in the previous sound frame and in this one
};

// The filter reaches further than the samples that a task gives, and what lies beside those in memory may be any other
// sound. So the past of a voice is remembered from the previous sound frame, and its last sample stands in for its future.
class HiresVoices {
    static constexpr std::size_t max_reach = 32;  // of the filter, to either side

    // Voices change their places in a task. One without a name is known by how it goes on.
    struct Trail {
        std::optional<u16> name;
        u16 next_fraction;
        std::array<f32, VoiceBlock::tap_count> next_samples;
        std::array<f32, max_reach> past;
        bool is_high;
    };

    std::vector<Trail> previous_trails, trails;
    std::vector<f32> window;  // the past of the voice, then its samples in the order in which they are played

    void gather(const VoiceBlock& voice, std::size_t count);
    const Trail* recall_past(const VoiceBlock& voice);  // null for a voice that begins

public:
    void start_frame();
    u32 high_voices() const;  // those of the sound frame that are above their own pitch; a bit for each
    HiresVoice resample(const VoiceBlock& voice);
};

}
