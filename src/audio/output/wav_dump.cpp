/*
 * Writes stereo samples into a WAV file whose header fits its contents after each append. The
 * constructor puts down a header without data, append adds samples behind it, and the header is
 * then rewritten in place with the new length and the rate of the latest append.
 */
#include "audio/output/wav_dump.h"

#include "base/log.h"

#include <algorithm>
#include <cmath>

namespace dravik {

static_assert(std::endian::native == std::endian::little, "WAV files have the low byte first");

namespace {

struct WavHeader {
    char riff[4] = {'R', 'I', 'F', 'F'};
    u32 riff_bytes;
    char wave[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
    u32 format_bytes = 16;
    WavDump::Format format;
    u16 channels = 2;
    u32 rate, bytes_per_second;
    u16 frame_bytes, sample_bits;
    char data[4] = {'d', 'a', 't', 'a'};
    u32 data_bytes;
};
// The struct goes to the file byte for byte, so it must have no padding.
static_assert(sizeof(WavHeader) == 44);

}

constexpr u32 max_data_bytes = std::numeric_limits<u32>::max() - sizeof(WavHeader);

static void put(std::ofstream& file, const auto& value) { file.write(reinterpret_cast<const char*>(&value), sizeof value); }

WavDump::WavDump(const base::Path& path, Format format) : path(path), format(format), file(path, std::ios::binary)
{
    write_header(0);
}

void WavDump::write_header(u32 rate)
{
    const u16 frame_bytes = u16(2 * sample_bytes());
    file.seekp(0);
    put(file, WavHeader{.riff_bytes = u32(sizeof(WavHeader) - offsetof(WavHeader, wave) + data_bytes),
                        .format = format,
                        .rate = rate,
                        .bytes_per_second = rate * frame_bytes,
                        .frame_bytes = frame_bytes,
                        .sample_bits = u16(8 * sample_bytes()),
                        .data_bytes = data_bytes});
    // Back behind the samples, where the next append goes on.
    file.seekp(0, std::ios::end);
    if (!file.flush()) base::log("[audio] can't write %s", path.c_str());
}

void WavDump::append(std::span<const f32> samples, u32 rate)
{
    const std::size_t bytes = samples.size() * sample_bytes();
    // A block that would push the sizes beyond 32 bits is dropped whole, as is each one after a
    // write error. Subtracting from the limit keeps the check itself from overflowing.
    if (!file || bytes > max_data_bytes - data_bytes) return;
    for (const f32 sample : samples) {
        if (format == Format::Float) put(file, sample);
        else put(file, s16(std::lround(std::clamp(sample, -1.f, 1.f) * std::numeric_limits<s16>::max())));
    }
    data_bytes += u32(bytes);
    write_header(rate);
}

}
