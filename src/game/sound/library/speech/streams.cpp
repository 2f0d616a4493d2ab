#include "game/sound/library/speech/streams.h"

#include "game/sound/library/run_state.h"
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

static Voice* voice_of(s32 stream) { return u32(stream) < streams->size() && (*streams)[stream] ? &voices()[stream] : nullptr; }

bool stream_sounds(s32 stream) { return voice_of(stream) && voice_of(stream)->hardware.is_active(); }

GAME_ROUTINE(0x8001C3CC, void, stream_frame_update)()
{
    for (const Voice& voice : voices()) {
        std::optional<Stream>& stream = (*streams)[voice.index()];
        if (!stream) continue;
        const u32 to = voice.hardware.played_position(), from = std::exchange(stream->filled_to, to);
        if (to > from) stream->fill(stream->ring + from, to - from, nullptr, 0, stream->user);
        if (to < from) stream->fill(stream->ring + from, stream->length - from, stream->ring, to, stream->user);
    }
}

GAME_ROUTINE(0x8001C508, void, stream_copy_guard_samples)()
{
    for (const std::optional<Stream>& stream : *streams)
        for (u32 i = 0; stream && i < guard_samples; ++i) stream->ring[stream->length + i] = stream->ring[i];
}

}

namespace game {

using namespace synth;

GAME_ROUTINE(0x8001C580, s32, sound_stream_start)
(u8 priority, Ptr<s16> ring, u32 length, u32 rate, u8 volume, u8 pan, u8 span, u8 send, Ptr<StreamFill> fill, u32 user)
{
    return when_running([&]() -> s32 {
        Voice* voice = allocate_stream_voice(priority);
        if (!voice) return no_handle;
        (*streams)[voice->index()] = {ring, length, fill, user};

        HardwareVoice& hardware = voice->hardware;
        hardware.load({.address = ring.address, .length = length, .loop_length = length}, 0);
        hardware.envelope.shape = {};
        hardware.set_pitch(u16(sample_rate_to_pitch(rate)));
        hardware.trigger();
        sound_stream_set_volume(voice->index(), volume, pan, span, send);
        return voice->index();
    });
}

GAME_ROUTINE(0x8001C770, u32, sound_stream_buffer_size)(u32 length) { return (length + guard_samples) * u32(sizeof(s16)); }

GAME_ROUTINE(0x8001C77C, void, sound_stream_set_volume)(s32 stream, u8 volume, u8 pan, u8 span, u8 send)
{
    when_running([&] {
        if (Voice* voice = voice_of(stream))
            voice->hardware.gains = compute_voice_gains({to_level(volume), to_level(pan), to_level(span), to_level(send)});
    });
}

GAME_ROUTINE(0x8001C7F4, void, sound_stream_stop)(s32 stream)
{
    when_running([&] {
        Voice* voice = voice_of(stream);
        if (!voice) return;
        (*streams)[stream] = {};
        voice->hardware.stop();
        release_voice(*voice);
    });
}

}
