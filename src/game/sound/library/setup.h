// Start and end of the sound library.
#pragma once

#include "game/sound/library/service_table.h"

namespace game {

// Flags of the start. The first four choose how many blocks of samples are kept for each voice.
enum : u32 {
    LargeSampleCache = 0x10000,
    LargerSampleCache = 0x20000,
    LargestSampleCache = 0x40000,
    SmallSampleCache = 0x80000,
    LongSoundFrames = 0x100000,  // the library is called at every second retrace only
};

// Of the voices, at most 32, music and effects may each have so many. Gives 0, or -1 when the library stays off.
// The second follows sound_exit_keep_thread.
extern Routine<s32(u32 rate, u8 voices, u8 music_limit, u8 effect_limit, u16 delay_line_ms, u32 flags)> sound_init,
    sound_reinit;

// All sound must have been stopped. They wait until silence has gone round the output.
extern Routine<void()> sound_exit, sound_exit_keep_thread;

extern Routine<u8()> sound_is_initialised;
extern Routine<u32(u32 flags)> output_mode_from_flags;

struct SynthInfo {
    u32 rate;
    Small<u8> is_stereo, sample_bits;
    GAP(0x006, 0x106)
    Small<u8> name[0x102];
    Small<u8> voices, music_limit, effect_limit;
    GAP(0x20B, 0x20C)
};
extern Routine<Ptr<SynthInfo>()> sound_get_info;  // null while it is off

}

namespace game::synth {

inline const Live<u8> has_long_frames{0x80038290};

inline constexpr Global<u16[5]> sample_blocks_per_voice{0x8002C5D0};  // by the mode of the flags

// How many retraces' worth there is room for, with usual frames and with long ones.
inline constexpr Global<f32[2]> list_reserves{0x8002D8B8}, codebook_reserves{0x8002D8C0};

}
