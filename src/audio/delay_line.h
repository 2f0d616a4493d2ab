// The ring of samples from which the echoes of a sound frame come, brought inside its limits.
#pragma once

#include "audio/samples.h"
#include "audio/task_memory.h"

#include <optional>

namespace dravik {

struct DelayLine {
    struct Tap {
        std::size_t start;  // inside the ring
        s16 gain;
    };

    u32 address;
    std::size_t length;    // never 0
    std::size_t position;  // where the sound frame writes, inside the ring
    std::array<Tap, orvane::max_taps> all_taps;
    std::size_t tap_count;
    s16 filter_gain;
    std::array<s16, 4> filter;

    std::span<const Tap> taps() const { return std::span(all_taps).first(tap_count); }
    s32 filter_weight(std::size_t i) const { return filter_gain * filter[i] >> 15; }

    // Both go on at the ring's start when they meet its end.
    void read(const TaskMemory& memory, std::size_t start, std::span<s16> samples) const;
    void write(const TaskMemory& memory, std::span<const s16> samples) const;
};

// Nothing for a sound frame without effects, or with a ring that is empty or larger than the console's memory.
std::optional<DelayLine> read_delay_line(const TaskMemory& memory, const orvane::SoundFrame& frame);

}
