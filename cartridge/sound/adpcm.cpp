/*
 * Compresses samples by predicting each from the two before it and storing the rest in four bits.
 * encode_adpcm() writes the codebook, then cuts the samples into groups of two frames. For each
 * frame best_frame() tries every predictor with every shift through encode(), which decodes as it
 * goes, and keeps the try with the least squared error.
 */
#include "cartridge/sound/adpcm.h"

#include "guest/audio_task.h"

#include <cmath>

namespace cartridge::sound {

constexpr u32 frame_samples = orvane::adpcm_frame_samples, run = 8, verbatim = 2;
constexpr s32 weight_bits = 11, most_shift = 12;

namespace {

// How the older and the newer of two samples weigh in the run that follows.
struct Predictor {
    std::array<s32, run> older, newer;

    // Of the rule that a sample is a times the one before it plus b times the one before that.
    Predictor(f64 a, f64 b)
    {
        // Follows how a single 1 lives on under the rule. For a = 1 and b = -0.8 the newer sample
        // weighs 1, then 0.2, stored as 2048 and 410; the older one weighs -0.8 both times, stored
        // as -1638.
        f64 before = 0, response = 1;
        for (u32 i = 0; i < run; ++i) {
            older[i] = s32(std::lround(std::ldexp(b * response, weight_bits)));
            response = a * response + b * std::exchange(before, response);
            newer[i] = s32(std::lround(std::ldexp(response, weight_bits)));
        }
    }
};

struct Frame {
    std::array<u8, frame_samples / 2> codes{};
    f64 error = 0;
};

}

static const std::array<Predictor, 8> codebook{
    {{0, 0}, {0.9, 0}, {0.5, -0.5}, {1, -0.8}, {1.4, -0.9}, {1.7, -0.9}, {1.9, -0.95}, {1.98, -0.99}}};

// Each residual is chosen against what the mixer will have decoded so far, so errors don't add up.
static Frame encode(const s16* values, u32 entry, s32 shift)
{
    const Predictor& predictor = codebook[entry];
    // A higher shift means finer steps: 12 gives steps of 1, and 0 gives steps of 4096.
    const s32 unit = 1 << (most_shift - shift);
    std::array<s32, frame_samples> decoded{values[0], values[1]}, residuals{};
    Frame frame;
    // The first two samples are stored outside the frame, which leaves their byte free for the
    // predictor and the shift: 5 and 3 make 0x53.
    frame.codes[0] = u8(entry << 4 | shift);
    for (u32 i = verbatim; i < frame_samples; ++i) {
        // The first run is shorter, from sample 2 to 7; later ones begin at multiples of 8.
        const u32 start = std::max(verbatim, i / run * run), j = i - start;
        s32 sum = predictor.older[j] * decoded[start - 2] + predictor.newer[j] * decoded[start - 1];
        // Earlier residuals of the same run aren't in the two decoded samples that it starts from,
        // so their effect is added here.
        for (u32 k = 0; k < j; ++k) sum += predictor.newer[k] * residuals[i - 1 - k];
        const s32 predicted = sum >> weight_bits;
        const s32 code = std::clamp(s32(std::lround(f64(values[i] - predicted) / unit)), -8, 7);
        residuals[i] = code * unit;
        decoded[i] = std::clamp(predicted + residuals[i], -0x8000, 0x7FFF);
        frame.codes[i / 2] |= u8((code & 15) << (i % 2 ? 0 : 4));
        frame.error += std::pow(decoded[i] - values[i], 2);
    }
    return frame;
}

static Frame best_frame(const s16* values)
{
    Frame best{.error = INFINITY};
    // The first of equal tries wins, so silence takes predictor 0 and shift 0.
    for (u32 entry = 0; entry < codebook.size(); ++entry)
        for (s32 shift = 0; shift <= most_shift; ++shift)
            if (const Frame frame = encode(values, entry, shift); frame.error < best.error) best = frame;
    return best;
}

File encode_adpcm(std::span<const s16> values)
{
    File file;
    for (const Predictor& predictor : codebook)
        for (const auto& weights : {predictor.older, predictor.newer})
            for (const s32 weight : weights) file.add<s16>(weight);

    for (std::size_t start = 0; start < values.size(); start += 2 * frame_samples) {
        // Zeros fill up the last group.
        std::array<s16, 2 * frame_samples> group{};
        std::copy_n(&values[start], std::min(group.size(), values.size() - start), group.begin());
        // The opening samples of both frames come before the codes of either. With frames of 32
        // samples, 64 samples take 8 + 32 bytes.
        file.add<s16>(group[0], group[1], group[frame_samples], group[frame_samples + 1]);
        for (const u32 first : {0u, frame_samples})
            for (const u8 code : best_frame(&group[first]).codes) file.add<u8>(code);
    }
    return file;
}

}
