#include "audio/adpcm.h"

#include "audio/samples.h"

namespace dravik {

constexpr std::size_t frame_size = orvane::adpcm_frame_samples;
constexpr std::size_t run_size = 8;  // so many samples are predicted from the same two
constexpr int weight_bits = 11;

namespace {

struct CodebookEntry {
    std::array<s16, run_size> older, newer;
};

}

// The samples hold residuals when they come in. Two finished ones stand before them.
static void adpcm_predict(s16* samples, std::size_t count, const CodebookEntry& entry)
{
    std::array<s32, run_size> sums;
    for (std::size_t i = 0; i < run_size; ++i) sums[i] = entry.older[i] * samples[-2] + entry.newer[i] * samples[-1];
    for (std::size_t i = 0; i < count; ++i) {
        const s32 residual = samples[i];
        samples[i] = clamp16((sums[i] + (residual << weight_bits)) >> weight_bits);
        for (std::size_t later = i + 1; later < count; ++later) sums[later] += entry.newer[later - i - 1] * residual;
    }
}

static CodebookEntry read_entry(const orvane::AdpcmCodebook& codebook, std::size_t number)
{
    const auto& [older, newer] = codebook.entries[number % std::size(codebook.entries)];
    CodebookEntry entry;
    std::ranges::copy(older, entry.older.begin());
    std::ranges::copy(newer, entry.newer.begin());
    return entry;
}

static void decode_frame(s16* samples, const u8* first_samples, const u8* codes, const orvane::AdpcmCodebook& codebook)
{
    const CodebookEntry entry = read_entry(codebook, codes[0] >> 4);
    const int shift = codes[0] & 0xF;
    for (std::size_t i = 0; i < 2; ++i) samples[i] = s16(first_samples[2 * i] << 8 | first_samples[2 * i + 1]);
    for (std::size_t i = 1; i < frame_size / 2; ++i) {
        samples[2 * i] = s16(s16((codes[i] & 0xF0) << 8) >> shift);
        samples[2 * i + 1] = s16(s16(codes[i] << 12) >> shift);
    }
    adpcm_predict(samples + 2, run_size - 2, entry);
    for (std::size_t i = run_size; i < frame_size; i += run_size) adpcm_predict(samples + i, run_size, entry);
}

void adpcm_decode_frames(std::span<s16> samples, std::span<const u8> bytes, const orvane::AdpcmCodebook& codebook,
                         std::size_t first_frame)
{
    using Group = orvane::AdpcmGroup;
    for (std::size_t i = 0; i < samples.size() / frame_size; ++i) {
        const std::size_t frame = first_frame + i, half = frame % 2;
        const u8* const group = &bytes[frame / 2 * sizeof(Group)];
        decode_frame(&samples[i * frame_size], group + half * sizeof(Group::first_samples[0]),
                     group + offsetof(Group, codes) + half * sizeof(Group::codes[0]), codebook);
    }
}

}
