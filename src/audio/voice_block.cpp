#include "audio/voice_block.h"

#include "audio/adpcm.h"

namespace dravik {

using orvane::adpcm_frame_samples;
using orvane::voice_samples;

constexpr int max_position = 0x7FFF;

// Joins the pieces, as far as there is room. Gives the number of values.
template <class T> static int read_source(const TaskMemory& memory, const orvane::SampleSource& source, std::span<T> room)
{
    const std::size_t first = std::min(source.first_bytes / sizeof(T), room.size());
    const std::size_t second = std::min(source.second_bytes / sizeof(T), room.size() - first);
    memory.read(source.first, room.first(first));
    memory.read(source.second, room.subspan(first, second));
    return int(first + second);
}

static int load_adpcm(const TaskMemory& memory, const orvane::Voice& voice, int segment, std::span<s16> room)
{
    constexpr std::size_t max_groups = voice_samples / adpcm_frame_samples / 2 + 1;
    std::array<u8, max_groups * sizeof(orvane::AdpcmGroup)> bytes{};
    read_source<u8>(memory, voice.segments[segment], bytes);
    room = room.first(std::min<std::size_t>(voice.adpcm_frames[segment] * adpcm_frame_samples, room.size()));
    const auto& codebook = memory.record(guest::Ptr<orvane::AdpcmCodebook>(voice.format_word));
    adpcm_decode_frames(room, bytes, codebook, voice.skip[segment] >= adpcm_frame_samples);
    return int(room.size());
}

static void load_samples(const TaskMemory& memory, const orvane::Voice& voice, VoiceBlock& block)
{
    const int frames = voice.adpcm_frames[0], skip = voice.skip[0];
    const int pcm_count = int(voice.format_word >> 16);
    const bool has_pcm_loop = u16(voice.format_word) != 0;
    const int size = frames ? frames * adpcm_frame_samples : (skip + pcm_count + 3) & ~3;
    block.first = voice_samples - std::min(size, voice_samples);
    block.start = block.first + (frames ? skip % adpcm_frame_samples : skip);

    const std::span<s16> all = std::span(block.samples).first(voice_samples);
    const std::span<s16> rooms[] = {all.subspan(std::size_t(block.first)), all.first(std::size_t(block.first))};
    const auto load = [&](int segment) {
        if (frames) return load_adpcm(memory, voice, segment, rooms[segment]);
        return segment == 0 || has_pcm_loop ? read_source(memory, voice.segments[segment], rooms[segment]) : 0;
    };
    block.last = block.first + std::max(load(0) - 1, 0);
    block.last_of_segment_1 = std::max(load(1) - 1, 0);
}

VoiceBlock read_voice(const TaskMemory& memory, const orvane::Voice& voice)
{
    VoiceBlock block;
    load_samples(memory, voice, block);

    const u16 restart_point = voice.restart_point;
    block.restarts_in_segment_1 = restart_point & orvane::restart_in_segment_1;
    const int restart_base = block.restarts_in_segment_1 ? 0 : block.first;
    block.start = std::min(block.start + voice.start_offset, max_position);
    block.end = std::min(block.first + voice.end_point, max_position);
    block.restart = std::min(restart_base + (restart_point & ~orvane::restart_in_segment_1), max_position);

    block.fraction = voice.fraction;
    block.step = u32(voice.pitch) << 4;
    std::ranges::copy(voice.envelope, block.envelope.begin());
    std::ranges::copy(voice.envelope_step, block.envelope_step.begin());
    return block;
}

}
