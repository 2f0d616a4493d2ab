// From keys and levels to what the mixer wants, by the cartridge's own tables.
#pragma once

#include "guest/audio_task.h"
#include "guest/routine.h"

namespace game::synth {

inline constexpr Global<f32[128]> semitones_up{0x8002C640}, semitones_down{0x8002C840};
inline constexpr Global<f32> semitone_factor{0x8002D924};
inline constexpr Global<u16[13]> semitone_pitches{0x8002D45E};
inline constexpr Global<f32[129]> volume_curve{0x8002CA40};
inline constexpr Global<f32[3]> pan_curve{0x8002CC44};
inline constexpr Global<s16[1024]> quarter_sine{0x8002CC54};
inline const Live<u32> sound_random_state{0x8002CC50};

struct GainFactors {
    f32 master, rear;
    f32 surround_right, surround_left;
    f32 effects;
};
inline constexpr Global<GainFactors> gain_factors{0x8002D910};

inline const Live<s32> synth_output_rate{0x8004F800};

// Volumes and pans have 16 bits of fraction inside the library.
using Level = s32;
constexpr Level to_level(s32 whole) { return whole << 16; }
constexpr s32 whole_of(Level level) { return level >> 16; }
constexpr Level full_level = to_level(127), surround_level = to_level(128);

// Times count 256ths of a millisecond.
constexpr s32 from_milliseconds(s32 milliseconds) { return milliseconds << 8; }
constexpr s32 to_milliseconds(s32 time) { return time >> 8; }
extern Routine<void(u32& time)> ms_to_macro_time;  // for the waits of macros

// At which key a sample plays as it was recorded, and at what rate.
struct Tuning {
    u32 key_and_rate;

    u32 key() const { return key_and_rate >> 24; }
    u32 rate() const { return key_and_rate & 0xFFFFFF; }
};

// Pitches count as the mixer's do; -1 is one that doesn't fit.
extern Routine<s32(u32 rate)> sample_rate_to_pitch;
extern Routine<s32(u8 key, Tuning tuning)> note_to_pitch;
extern Routine<u16(u16 pitch)> scale_by_semitone_step;

using Gains = std::array<s16, orvane::channel_count>;
extern Routine<void(Ptr<s16> right, Ptr<s16> left, Level volume, Level pan, Level span, Ptr<s16> rear, Level send,
                    Ptr<s16> effects)>
    compute_voice_gains;

extern Routine<s16(u32 phase)> sine_lookup;  // 4096 steps are a period
u16 sound_random();

// A whole number, or the highest of 32 bits for what is below 0 or beyond 31.
extern Routine<f64(f64 value)> trunc_double_unsigned;

}
