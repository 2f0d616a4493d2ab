// One voice of one sound frame, with its samples. Mods write tasks too: here all that they say is brought inside its limits.
#pragma once

#include "audio/samples.h"
#include "audio/task_memory.h"

#include <optional>

namespace dravik {

struct VoiceBlock {
    static constexpr int silence = orvane::voice_samples;  // the index of the zeros for a position that has run away
    static constexpr std::size_t tap_count = 4;

    std::array<s16, silence + tap_count> samples{};  // segment 1 from the start, segment 0 up to the zeros

    // Indices into the samples. They may lie beyond them, but fit 15 bits.
    int start, end, restart;
    bool restarts_in_segment_1;

    int first, last, last_of_segment_1;  // what the task really gave of segment 0 and 1; these lie inside the samples

    std::optional<u16> name;  // of the sound that it plays, where the task has one
    u32 fraction, step;       // in source samples, with 16 bits behind the point
    std::array<s32, channel_count> envelope, envelope_step;

    const s16* taps_at(int position) const { return &samples[std::min<u32>(u32(position), silence)]; }

    // The row of the interpolation table for a position's fraction.
    static std::size_t row_of(u32 fraction) { return u16(fraction) >> 10; }
};

VoiceBlock read_voice(const TaskMemory& memory, const orvane::Voice& voice);

}
