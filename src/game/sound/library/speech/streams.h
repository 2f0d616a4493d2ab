// A stream is a voice that goes round a ring of samples, which somebody fills behind it.
#pragma once

#include "guest/routine.h"

namespace game {

// Called with what has been played since: one part of the ring, or two across its end.
using StreamFill = s32(Ptr<s16> first, u32 first_count, Ptr<s16> second, u32 second_count, u32 user);

// Gives the stream, or -1. The ring needs a little room behind its samples.
extern Routine<s32(u8 priority, Ptr<s16> ring, u32 length, u32 rate, u8 volume, u8 pan, u8 span, u8 send, Ptr<StreamFill> fill,
                   u32 user)>
    sound_stream_start;
extern Routine<u32(u32 length)> sound_stream_buffer_size;
extern Routine<void(s32 stream, u8 volume, u8 pan, u8 span, u8 send)> sound_stream_set_volume;
extern Routine<void(s32 stream)> sound_stream_stop;

}

namespace game::synth {

bool stream_sounds(s32 stream);  // not after all voices were stopped

extern Routine<void()> stream_frame_update, stream_copy_guard_samples;
extern Routine<void(Ptr<s16> ring, u32 length)> sample_buffer_flush, sample_buffer_wrap_copy;

}
