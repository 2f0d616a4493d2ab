/*
 * Turns the playing voices into the mixer's account of one sound frame. For each active voice,
 * write_sound_frame has a window planned, and describe turns its one or two runs of samples into
 * byte ranges, loop points and a format word. What doesn't lie in memory comes through two caches,
 * one for blocks of sample data and one for codebooks. These and the mixer's state are made anew
 * with the library, so start_sound_frames must run before the rest, and begin_sound_frames opens a
 * new frame in both caches.
 */
#include "game/sound/library/output/sound_frames.h"

#include "game/sound/library/data/sample_cache.h"
#include "game/sound/library/output/echo.h"
#include "game/sound/library/run_state.h"
#include "game/sound/library/voices/voices.h"

namespace game::synth {

using orvane::adpcm_frame_samples, orvane::sample_block_bytes;

constexpr u32 codebook_bytes = sizeof(orvane::AdpcmCodebook);
constexpr u32 pcm_group_samples = 4;  // the signal processor reads eight bytes at a time
constexpr u32 never_reached = 0x4000;

namespace {

struct MixerMemory {
    Ptr<orvane::MixState> mix_state;
    SampleCache blocks, codebooks;
};

}

static RunState<MixerMemory> mixer;

void start_sound_frames(Blocks& memory, u32 sample_blocks, u32 codebook_count)
{
    *mixer = {
        memory.take<orvane::MixState>(), {memory, sample_block_bytes, sample_blocks}, {memory, codebook_bytes, codebook_count}};
}

void begin_sound_frames()
{
    mixer->blocks.begin_frame();
    mixer->codebooks.begin_frame();
}

// Some bytes of a sample's data, which never reach over more than two blocks.
static bool locate(orvane::SampleSource& source, u32 data, u32 offset, u32 size)
{
    // Blocks are counted from the start of the sample's data, not from round addresses.
    const u32 inside = offset % sample_block_bytes, block = data + offset - inside;
    // Data in memory is one piece. Otherwise the first piece ends with its block, and the rest is
    // fetched from the next one.
    source.first_bytes = is_in_memory(data) ? size : std::min(size, sample_block_bytes - inside);
    source.second_bytes = size - source.first_bytes;

    const u32 first = is_in_memory(data) ? block : mixer->blocks.fetch(block);
    source.first = first + inside;
    source.second = source.second_bytes ? mixer->blocks.fetch(block + sample_block_bytes) : 0;
    // This tests the plain result of the fetch, since source.first already has the offset inside
    // the block added.
    return first && (source.second || !source.second_bytes);
}

static bool describe_run(orvane::Voice& entry, u32 segment, const Sample& sample, Window::Run run)
{
    const u32 group_samples = sample.is_compressed ? 2 * adpcm_frame_samples : pcm_group_samples;
    const u32 group_bytes = sample.is_compressed ? sizeof(orvane::AdpcmGroup) : pcm_group_samples * sizeof(s16);
    // Reading starts at a whole group. A PCM run from sample 10 on reads from byte 16 and skips 2
    // samples.
    const u32 skip = run.first % group_samples, reach = skip + u32(run.count + look_ahead);
    // If the skip passes over the first frame of a group, that frame isn't counted.
    const u32 frames = (reach + adpcm_frame_samples - 1) / adpcm_frame_samples - skip / adpcm_frame_samples;
    entry.skip[segment] = skip;
    entry.adpcm_frames[segment] = sample.is_compressed ? frames : 0;
    // Compressed data lies behind its codebook, which stands at the sample's address.
    return locate(entry.segments[segment], sample.address + (sample.is_compressed ? codebook_bytes : 0),
                  run.first / group_samples * group_bytes, (reach + group_samples - 1) / group_samples * group_bytes);
}

// False when there is no room for its samples.
static bool describe(orvane::Voice& entry, const Sample& sample, const Window& window)
{
    // Without a loop nothing else writes segment 1, so it is emptied here.
    entry.segments[1].first = entry.segments[1].second = 0;
    entry.segments[1].first_bytes = entry.segments[1].second_bytes = 0;
    entry.adpcm_frames[1] = entry.skip[1] = 0;
    if (!describe_run(entry, 0, sample, window.run)) return false;
    if (window.loop && !describe_run(entry, 1, sample, *window.loop)) return false;

    // The mixer counts from the first frame that it decodes, not from the start of that frame's group.
    const auto start_of = [&](u32 segment) { return entry.skip[segment] % adpcm_frame_samples; };
    entry.start_offset = window.start;
    entry.end_point = window.loop || window.restart ? start_of(0) + window.run.count : never_reached;
    // A loop goes on in segment 1, a restart at a place within segment 0.
    entry.restart_point = window.loop ? start_of(1) | orvane::restart_in_segment_1 : start_of(0) + window.restart.value_or(0);
    entry.output = nullptr;

    const s32 loop_count = window.loop ? window.loop->count + look_ahead : 0;
    if (!sample.is_compressed) entry.format_word = orvane::pcm_counts(window.run.count + look_ahead, loop_count);
    else entry.format_word = is_in_memory(sample.address) ? sample.address : mixer->codebooks.fetch(sample.address);
    // For a compressed sample this is the codebook's address, and 0 means that it couldn't be
    // fetched.
    return entry.format_word != 0;
}

void write_sound_frame(orvane::SoundFrame& frame, Ptr<u32> output)
{
    u32 count = 0;
    frame.stopped_voices = 0;
    for (Voice& voice : voices()) {
        HardwareVoice& hardware = voice.hardware;
        // Asked before the test below, so that voices which are no longer active report this too.
        frame.stopped_voices |= hardware.take_cut_off_entry();
        if (!hardware.is_active()) continue;

        orvane::Voice& entry = frame.voices[count];
        const Window window = hardware.plan_window();
        const bool is_heard = describe(entry, hardware.sample(), window);
        // A voice without room advances without an entry number. The count then stays, and the
        // next voice writes over the entry.
        hardware.advance(window, entry, is_heard ? std::optional(count++) : std::nullopt);
        // The third trigger of voice 5 gives 0x305.
        entry.name = hardware.times_triggered() << 8 | voice.index();
    }
    // Without voices the first entry still carries the output, so its samples are emptied.
    if (count == 0) frame.voices[0].segments[0].first_bytes = 0;
    // Only the last counted entry has an output, as describe sets it to null in the others.
    frame.voices[std::max(count, 1u) - 1].output = output;
    frame.voice_count = orvane::named_voices | count;
    frame.state = mixer->mix_state;
    add_echo(frame);
}

}
