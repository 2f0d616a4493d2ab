/*
 * Plays rings of samples on looping voices while a callback refills whatever has been played.
 * Starting a stream allocates a voice, notes the ring under that voice's index and gives the index
 * back as the stream's handle. Each frame update compares the voice's position with the last one
 * and hands the stretch between them to the callback. Stopping clears the note, after which the
 * handle is ignored.
 */
#include "game/sound/library/speech/streams.h"

#include "game/sound/library/run_state.h"
#include "game/sound/library/voices/hardware_routines.h"
#include "game/sound/library/voices/voices.h"

namespace game::synth {

constexpr u32 guard_samples = 4;  // repeat the first behind the last, for the mixer to interpolate with

namespace {

struct Stream {
    Ptr<s16> ring;
    u32 length;
    Ptr<StreamFill> fill;
    u32 user;
    u32 filled_to = 0;
};

}

static RunState<std::array<std::optional<Stream>, orvane::max_voices>> streams;  // by their voices

// The cast turns a handle of -1 into a huge number, which fails the size test like any other
// number out of range.
static Voice* voice_of(s32 stream) { return u32(stream) < streams->size() && (*streams)[stream] ? &voices()[stream] : nullptr; }

bool stream_sounds(s32 stream) { return voice_of(stream) && hw_voice_is_active(u32(stream)); }

GAME_ROUTINE(0x8001C3CC, void, stream_frame_update)()
{
    for (const Voice& voice : voices()) {
        std::optional<Stream>& stream = (*streams)[voice.index()];
        if (!stream) continue;
        const u32 to = u32(hw_voice_get_position(voice.index())), from = std::exchange(stream->filled_to, to);
        const Ptr<s16> ring = stream->ring, first = ring + from;
        // Equal positions count as nothing played, so a ring must be longer than what plays
        // between two updates.
        if (to > from && stream->fill(first, to - from, nullptr, 0, stream->user)) sample_buffer_flush(first, to - from);
        // Past the end there are two parts: in a ring of 1000, going from 900 to 100 asks for 100
        // samples at 900 and 100 at the start.
        if (to < from && stream->fill(first, stream->length - from, ring, to, stream->user)) {
            sample_buffer_flush(first, stream->length - from);
            sample_buffer_flush(ring, to);
        }
    }
}

GAME_ROUTINE(0x8001C508, void, stream_copy_guard_samples)()
{
    for (const std::optional<Stream>& stream : *streams)
        if (stream) sample_buffer_wrap_copy(stream->ring, stream->length);
}

// The console's caches have nothing to write back here.
GAME_ROUTINE(0x80014C40, void, sample_buffer_flush)(Ptr<s16>, u32) {}

GAME_ROUTINE(0x80014C60, void, sample_buffer_wrap_copy)(Ptr<s16> ring, u32 length)
{
    for (u32 i = 0; i < guard_samples; ++i) ring[length + i] = ring[i];
}

}

namespace game {

using namespace synth;

GAME_ROUTINE(0x8001C580, s32, sound_stream_start)
(u8 priority, Ptr<s16> ring, u32 length, u32 rate, u8 volume, u8 pan, u8 span, u8 send, Ptr<StreamFill> fill, u32 user)
{
    return when_running([&]() -> s32 {
        const Voice* const voice = allocate_stream_voice(priority);
        if (!voice) return no_handle;
        const u8 index = voice->index();
        (*streams)[index] = {ring, length, fill, user};

        const Local<SampleInfo> info;
        info->tuning = {rate | 0x400000};  // As the game does: the key is lost, and nobody asks for it.
        info->address = ring.address;
        info->length = info->loop_length = length;
        // This comes before the pitch and the levels, since it resets the voice and both with it.
        hw_voice_setup_sample(index, *info, 1);
        hw_voice_set_pitch(index, u16(sample_rate_to_pitch(rate)));
        // Works only because the stream is already noted above; otherwise the index would be
        // ignored.
        sound_stream_set_volume(index, volume, pan, span, send);
        hw_voice_trigger(index);
        return index;
    });
}

GAME_ROUTINE(0x8001C770, u32, sound_stream_buffer_size)(u32 length) { return (length + guard_samples) * u32(sizeof(s16)); }

GAME_ROUTINE(0x8001C77C, void, sound_stream_set_volume)(s32 stream, u8 volume, u8 pan, u8 span, u8 send)
{
    when_running([&] {
        if (voice_of(stream)) hw_voice_set_levels(u32(stream), to_level(volume), to_level(pan), to_level(span), to_level(send));
    });
}

GAME_ROUTINE(0x8001C7F4, void, sound_stream_stop)(s32 stream)
{
    when_running([&] {
        // Fetched before the entry is cleared, as the lookup gives null afterwards.
        Voice* voice = voice_of(stream);
        if (!voice) return;
        (*streams)[stream] = {};
        hw_voice_stop(u32(stream));
        release_voice(*voice);
    });
}

}
