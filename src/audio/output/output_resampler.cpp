/*
 * Slides a 64-tap filter along the input and takes one output frame at each stop. The position is
 * a whole input frame plus a phase, counted in parts of the output rate times a million, and the
 * samples still needed wait in the two side buffers for the next call.
 */
#include "audio/output/output_resampler.h"

namespace dravik {

constexpr s32 million = 1'000'000;
constexpr f64 transition = 0.045;  // in cycles for each sample: the filter has closed at half the lower rate
constexpr f64 output_window_shape = 9;

void OutputResampler::set_rates(u32 input, u32 output)
{
    input_rate = input;
    output_rate = output;
    filter =
        std::make_unique<PolyphaseFilter<tap_count>>(std::min(f64(output) / input, 1.0) / 2 - transition, output_window_shape);
    left.clear();
    right.clear();
    phase = 0;
}

void OutputResampler::process(std::span<const f32> input, std::vector<f32>& output)
{
    if (left.empty() && !input.empty()) {
        // With 31 copies of the first frame before it, that frame lies under tap 31, where the
        // filter has its middle at phase 0.
        left.assign(tap_count / 2 - 1, input[0]);
        right.assign(tap_count / 2 - 1, input[1]);
    }
    for (std::size_t i = 0; i + 1 < input.size(); i += 2) {
        left.push_back(input[i]);
        right.push_back(input[i + 1]);
    }

    const u64 one_frame = output_rate * million, step = input_rate * u64(million + drift);
    std::size_t first = 0;
    while (first + tap_count <= left.size()) {
        const auto weights = filter->weights_at(f32(phase) / f32(one_frame));
        output.push_back(weighted_sum(weights, &left[first]));
        output.push_back(weighted_sum(weights, &right[first]));
        // From 32000 to 48000 Hz without drift, each output frame moves on by 2/3 of an input
        // frame.
        for (phase += step; phase >= one_frame; phase -= one_frame) ++first;
    }
    for (std::vector<f32>* side : {&left, &right}) side->erase(side->begin(), side->begin() + std::ptrdiff_t(first));
}

}
