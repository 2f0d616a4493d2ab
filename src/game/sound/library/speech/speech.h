// Recorded speech, two clips at a time: read from the cartridge piece by piece, decoded, and played as streams.
// The game has none; mods may.
#pragma once

#include "os/messages.h"

namespace game {

constexpr u32 keep_speech_buffers = 0x1;             // from the start on, not for each clip
extern Routine<void(u32 flags)> speech_stream_init;  // after each start of the library
extern Routine<void()> speech_stream_exit;

// A bank is a count and a word for each clip: its offset, with a highest byte unless its rate is the low one.
// Offsets count from a bank on the cartridge, or from the clips if the bank lies in the memory. Gives 1 when it did it.
extern Routine<s32(u32 bank, u32 clips)> speech_set_bank;

// A rate of 0 is the clip's own. Gives an id, or -1.
extern Routine<s32(u32 clip, u32 rate, u8 priority, u8 volume, u8 pan, u8 span, u8 send)> speech_start;

// These give 0 for speech that is over.
extern Routine<s32(s32 id)> speech_stop, speech_is_active;
extern Routine<s32(s32 id, u8 volume, u8 pan, u8 span, u8 send)> speech_set_mix;
extern Routine<f32(s32 id, f32& duration)> speech_get_time;  // in seconds

// The two clips are known by 0 and 1, or -1.
extern Routine<s32(s32 id)> speech_find_channel;
extern Routine<void(u32 channel)> speech_channel_stop;

// While somebody has the lock no clip goes on. The library's frame takes it by routines of its own.
extern Routine<s32()> speech_lock, speech_frame_lock;
extern Routine<void()> speech_unlock, speech_frame_unlock;

// How each piece of a clip is read: the queue gets its message at once, and the frame that asks has the data at its end.
extern Routine<void(u32 source, Ptr<void> destination, u32 size, Ptr<MessageQueue> done)> speech_dma_request;

}
