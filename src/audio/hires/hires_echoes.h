// The delay line at twice the game's rate.
#pragma once

#include "audio/delay_line.h"
#include "audio/hires/hires_voices.h"

namespace dravik {

class HiresEchoes {
    static constexpr std::size_t history_size = 6;

    u32 address = 0;
    std::vector<s16> mirror;  // the game's ring as the mixer left it, to notice when somebody else has written there
    std::vector<f32> ring;
    std::array<f32, history_size> filter_history{};

    bool is_in_step(const TaskMemory& memory, const DelayLine& line) const;
    void take_over(const TaskMemory& memory, const DelayLine& line, const FilterHistory& history);
    void feed_back(const DelayLine& line, const HiresSamples& echoes, const HiresSamples& sent);

public:
    // Gives the echoes of a sound frame, and takes what its voices send. Before the game's ring is written.
    HiresSamples process(const TaskMemory& memory, const DelayLine& line, const FilterHistory& history,
                         const HiresSamples& sent);
    void note_written(const DelayLine& line, const Samples& samples);
};

// Fills the doubled samples with each of the given ones and the mean of it and the next.
void double_linearly(std::span<const s16> samples, std::span<f32> doubled);

}
