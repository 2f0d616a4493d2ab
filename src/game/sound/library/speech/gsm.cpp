/*
 * Turns the packed bits of a speech frame into 160 samples. gsm_decode_frame and gsm_decode_packed
 * each bring their own way of fetching bits to decode, which sorts the parameters out for
 * gsm_decoder. There each of four blocks adds coded pulses to an echo of the earlier residual, and
 * gsm_decode_lars runs the result through a lattice filter. The residual, the lag, the filter's
 * memory and two sets of area ratios stay in GsmDecoderState, so the frames of a clip must be
 * decoded in order with the same state.
 */
#include "game/sound/library/speech/gsm.h"

#include "base/log.h"

namespace game {

constexpr u32 order = 8, block_count = 4, block_samples = 40, pulse_count = 13;
constexpr u32 history_samples = GsmDecoderState::longest_lag;

namespace {

// One quarter of a frame, still as coded: the lag is in samples, but gain and maximum are table or
// step indexes and a pulse is a code from 0 to 7.
struct Block {
    s32 lag, gain, grid, maximum;
    std::array<s32, pulse_count> pulses;
};

using Coefficients = std::array<s32, order>;

}

// How many bits of a frame each parameter has. Mods may give more.
constexpr std::array<u32, order> ratio_bits{6, 6, 5, 5, 4, 4, 3, 3};
// A frame has 36 bits of ratios and four blocks of 7 + 2 + 2 + 6 + 13 * 3 = 56 bits, 260 in all.
constexpr u32 lag_bits = 7, gain_bits = 2, grid_bits = 2, maximum_bits = 6, pulse_bits = 3;
static s32 low_bits(s32 value, u32 count) { return value & ((1 << count) - 1); }

static s32 saturated(s32 value) { return s16(value) == value ? value : value < 0 ? -0x8000 : 0x7FFF; }
// Multiplies fractions with 15 bits behind the point and rounds. Operands within 16 bits can't
// overflow the s32.
static s32 product(s32 a, s32 b) { return (a * b + 0x4000) >> 15; }

static std::array<s32, block_samples> gsm_rpe_decode(const Block& block)
{
    constexpr std::array<s8, 8> small_maxima{-57, -41, -29, -25, -15, -13, -11, -9};  // 16 times the exponent, and the mantissa
    const bool is_small = block.maximum < s32(small_maxima.size());
    // From 8 up the maximum splits by itself: 20 gives exponent 1 and mantissa 4, so the factor is
    // 26623 and the shift 5. Below 8 the table supplies both, as in -57, which is 16 * -4 + 7.
    const s32 exponent = is_small ? small_maxima[block.maximum] >> 4 : block.maximum / 8 - 1;
    const s32 mantissa = (is_small ? small_maxima[block.maximum] : block.maximum) & 7;
    const s32 factor = 18431 + 2048 * mantissa, shift = 6 - exponent;

    std::array<s32, block_samples> excitation{};
    // Codes 0 to 7 become the odd steps -7 to 7. With maximum 20, code 7 gives 28672, the product
    // 23295, and after rounding and shifting 728. A shift of 0 has a rounding term of 0. The last
    // pulse lands on 3 + 36 = 39 at most, so it stays in the block.
    for (u32 i = 0; i < pulse_count; ++i)
        excitation[block.grid + 3 * i] = (product(factor, (2 * block.pulses[i] - 7) << 12) + (1 << shift >> 1)) >> shift;
    return excitation;
}

// The samples of the longest lag stand before the residual.
static void gsm_long_term_synthesis(GsmDecoderState& state, const Block& block, s32* residual)
{
    constexpr std::array gains{3277, 11469, 21299, 32767};
    // A lag outside 40 to 120 is ignored and the last good one used again, which is why
    // gsm_decoder passes lags unmasked. As no lag is shorter than a block, earlier never reaches
    // samples that this loop is writing.
    if (block.lag >= state.shortest_lag && block.lag <= state.longest_lag) state.lag = block.lag;
    const s32* earlier = residual - std::clamp<s32>(state.lag, state.shortest_lag, state.longest_lag);
    const std::array excitation = gsm_rpe_decode(block);
    for (u32 i = 0; i < block_samples; ++i) residual[i] = saturated(excitation[i] + product(gains[block.gain], earlier[i]));
}

static s32 decode_area_ratio(u32 i, s32 code)
{
    constexpr Coefficients lowest{-32, -32, -16, -16, -8, -8, -4, -4}, offsets{0, 0, 2048, -2560, 94, -1792, -341, -1144};
    constexpr Coefficients factors{13107, 13107, 13107, 13107, 19223, 17476, 31454, 29708};
    // For ratio 0, code 40 gives (40 - 32) << 10 = 8192, the product 3277 and the area ratio 6554.
    // Codes are centred by lowest, so smaller ones give negative ratios.
    return 2 * product(factors[i], ((code + lowest[i]) << 10) - 2 * offsets[i]);
}

static s32 reflection_of(s32 area_ratio)
{
    const s32 size = std::abs(area_ratio);
    // Three straight pieces that meet at their ends: 11059 gives 22118 and 20070 gives 31129 by
    // either neighbour. Working on the size keeps both signs symmetrical.
    const s32 reflection = size < 11059 ? 2 * size : size < 20070 ? size + 11059 : saturated((size >> 2) + 26112);
    return area_ratio < 0 ? -reflection : reflection;
}

// Over its first samples a frame goes from the filter of the frame before to its own.
static void gsm_short_term_synthesis(GsmDecoderState& state, Ptr<s16> residual, Ptr<s16> output)
{
    constexpr std::array<u32, 4> stretch_ends{13, 27, 40, speech_frame_samples};
    constexpr s32 emphasis_factor = 28180, kept_bits = ~7;
    Coefficients lattice = std::to_array(state.lattice);
    s32 emphasis = state.emphasis;

    for (u32 stretch = 0, n = 0; stretch < stretch_ends.size(); ++stretch) {
        Coefficients reflections;
        for (u32 i = 0; i < order; ++i) {
            const s32 now = state.area_ratios[state.next_ratios & 1][i], before = state.area_ratios[~state.next_ratios & 1][i];
            // The weights of the old set go 3/4, 1/2, 1/4, 0: from 4000 to 8000 the stretches use
            // 5000, 6000, 7000 and 8000.
            const s32 quarters = (before >> 2) + (now >> 2);
            reflections[i] = reflection_of(
                std::array{quarters + (before >> 1), (before >> 1) + (now >> 1), quarters + (now >> 1), now}[stretch]);
        }
        for (; n < stretch_ends[stretch]; ++n) {
            s32 sample = saturated(residual[n] - product(reflections[order - 1], lattice[order - 1]));
#pragma GCC unroll 7
            // Runs downwards because lattice[i] must still hold the value of the previous sample
            // when it is read, while lattice[i + 1] has already been used.
            for (u32 i = order - 1; i-- > 0;) {
                sample = saturated(sample - product(reflections[i], lattice[i]));
                lattice[i + 1] = saturated(lattice[i] + product(reflections[i], sample));
            }
            lattice[0] = sample;
            // Each output keeps about 0.86 of the one before. It is doubled only for the output,
            // so the stored emphasis stays at the smaller scale.
            emphasis = saturated(sample + product(emphasis, emphasis_factor));
            output[n] = saturated(2 * emphasis) & kept_bits;
        }
    }
    std::ranges::copy(lattice, state.lattice);
    state.emphasis = emphasis;
}

GAME_ROUTINE(0x80026360, void, gsm_decode_lars)
(GsmDecoderState& state, Ptr<s16> area_ratios, Ptr<s16> residual, Ptr<s16> output)
{
    for (u32 i = 0; i < order; ++i)
        state.area_ratios[state.next_ratios & 1][i] = decode_area_ratio(i, low_bits(area_ratios[i], ratio_bits[i]));
    gsm_short_term_synthesis(state, residual, output);
    // Flipped only after the synthesis, which takes the slot at next_ratios as the new set and the
    // other as the old. The next frame then overwrites the older one.
    state.next_ratios = state.next_ratios ^ 1;
}

GAME_ROUTINE(0x80026558, void, gsm_decoder)
(GsmDecoderState& state, Ptr<s16> area_ratios, Ptr<s16> lags, Ptr<s16> gains, Ptr<s16> grids, Ptr<s16> maxima, Ptr<s16> pulses,
 Ptr<s16> output)
{
    [[maybe_unused]] static const bool reported = (base::log("[gsm] first speech frame"), true);

    // The last 120 samples of the old residual go in front, so the first block can look back by
    // the longest lag without wrapping.
    std::array<s32, history_samples + speech_frame_samples> samples;
    s32* const residual = &samples[history_samples];
    std::copy_n(std::end(state.residual) - history_samples, history_samples, samples.begin());
    for (u32 i = 0; i < block_count; ++i, pulses = pulses + pulse_count) {
        Block block{
            lags[i], low_bits(gains[i], gain_bits), low_bits(grids[i], grid_bits), low_bits(maxima[i], maximum_bits), {}};
        for (u32 pulse = 0; pulse < pulse_count; ++pulse) block.pulses[pulse] = low_bits(pulses[pulse], pulse_bits);
        gsm_long_term_synthesis(state, block, residual + i * block_samples);
    }
    std::copy_n(residual, speech_frame_samples, state.residual);
    gsm_decode_lars(state, area_ratios, address_of(state.residual), output);
}

template <class Take> static void decode(GsmDecoderState& state, Ptr<s16> output, Take take_bits)
{
    const Local<s16> area_ratios(order), lags(block_count), gains(block_count), grids(block_count), maxima(block_count),
        pulses(block_count * pulse_count);
    for (u32 i = 0; i < order; ++i) area_ratios[i] = take_bits(ratio_bits[i]);
    for (u32 i = 0; i < block_count; ++i) {
        lags[i] = take_bits(lag_bits);
        gains[i] = take_bits(gain_bits);
        grids[i] = take_bits(grid_bits);
        maxima[i] = take_bits(maximum_bits);
        for (u32 pulse = 0; pulse < pulse_count; ++pulse) pulses[i * pulse_count + pulse] = take_bits(pulse_bits);
    }
    gsm_decoder(state, area_ratios, lags, gains, grids, maxima, pulses, output);
}

GAME_ROUTINE(0x800268D0, void, gsm_decode_frame)(SpeechReader& reader, Ptr<s16> output)
{
    const auto take_bits = [&](u32 count) {
        const u32 position = std::exchange(reader.bit_position, reader.bit_position + count), word = position / 32;
        // Two neighbouring words are joined because a parameter may straddle them: 7 bits from
        // position 30 are the top 2 of one word and the low 5 of the next. Only the word index
        // wraps at the ring.
        const u64 both = u64(reader.ring[(word + 1) % reader.ring_words]) << 32 | reader.ring[word % reader.ring_words];
        return s32(both >> position % 32) & ((1 << count) - 1);
    };
    GsmDecoderState& state = reader.decoder;
    // A new head is read only when both counts have run out. A set bit starts 1 to 16 silent
    // frames, a clear one 1 to 128 frames of speech.
    if (state.speech_frames == 0 && state.silent_frames == 0) {
        if (take_bits(1)) state.silent_frames = take_bits(4) + 1;
        else state.speech_frames = take_bits(7) + 1;
    }

    if (state.silent_frames != 0) {
        // Silence takes no bits beyond its head and leaves the filter as it was, so later speech
        // goes on from there.
        state.silent_frames -= 1;
        for (u32 i = 0; i < speech_frame_samples; ++i) output[i] = 0;
    } else {
        state.speech_frames -= 1;
        decode(state, output, take_bits);
    }
}

GAME_ROUTINE(0x80026640, s32, gsm_decode_packed)(GsmDecoderState& state, Ptr<u8> frame, Ptr<s16> output)
{
    u32 position = 4;  // behind a signature
    const auto take_bits = [&](u32 count) {
        // Here the highest bit comes first. The first 6 bits start at position 4, so end is 10 and
        // the shift 6: the low half of byte 0 and the top 2 bits of byte 1.
        const u32 byte = position / 8, end = (position += count) - 8 * byte;
        return (frame[byte] << 8 | frame[byte + 1]) >> (16 - end) & ((1 << count) - 1);
    };
    decode(state, output, take_bits);
    return 0;
}

}
