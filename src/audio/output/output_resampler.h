// Brings stereo sound from one rate to another, a little faster or slower on request.
#pragma once

#include "audio/output/filters.h"

#include <memory>
#include <vector>

namespace dravik {

class OutputResampler {
    static constexpr std::size_t tap_count = 64;

    u64 input_rate = 0, output_rate = 0;
    s32 drift = 0;
    std::unique_ptr<const PolyphaseFilter<tap_count>> filter;
    std::vector<f32> left, right;  // what the filter still needs
    u64 phase = 0;                 // between two input frames; whole numbers keep the ratio exact for ever

public:
    // Comes first, and starts anew. Neither rate is 0, nor the input's more than ten times the output's.
    void set_rates(u32 input, u32 output);

    // So many millionths more of the input are used for each frame of the output.
    void set_drift_ppm(s32 ppm) { drift = ppm; }

    // Appends to the output, whose first frame lies on the first frame of the input.
    void process(std::span<const f32> input, std::vector<f32>& output);
};

}
