// How the game starts sound effects and changes them while they sound. Any game thread may call these at any time.
#pragma once

#include "game/sound/library/data/formats.h"
#include "game/sound/library/lock.h"
#include "game/sound/library/voices/volume_groups.h"

namespace game {

// Volumes go up to 127, pans from 0 on the left to 127. With no_byte the effect's own is taken. Gives a handle, or -1.
extern Routine<s32(u16 effect, u8 volume, u8 pan)> sound_start_fx;
extern Routine<s32(s32 handle)> sound_check_handle;  // the handle for as long as a macro of the sound runs, then -1

// These give 0, or -1 when the sound is over. Volume and pan act on top of those it was started with.
extern Routine<s32(s32 handle)> sound_key_off;
extern Routine<s32(s32 handle, u8 value)> sound_set_volume, sound_set_pan, sound_set_span, sound_set_hold;
extern Routine<s32(s32 handle, u16 value)> sound_set_pitch_bend, sound_set_pitch_factor;  // 8192 changes nothing

extern Routine<u16(s32 handle)> sound_get_volume;  // as it is heard, with 8 bits of fraction

extern Routine<void()> sound_stop_all;  // songs and emitters too; the voices take a few frames to fall silent
extern Routine<s32()> sound_all_voices_idle;

extern Routine<void(u8 volume, u16 milliseconds, u8 group)> sound_fade_group, sound_fade_group_second;
extern Routine<void(u8 volume, u16 milliseconds, u8 music, u8 effects)> sound_fade_groups_21_22;  // the two masters
extern Routine<void(u16 effect, u8 group)> sound_set_fx_group;
extern Routine<void(u8 mono)> sound_set_mono_output;

extern Routine<s16(u32 index)> sound_get_macro_var;
extern Routine<s16(u32 index, s16 value)> sound_set_macro_var;  // gives what it was

}

namespace game::synth {

// For those who hold the lock.
extern Routine<s32(s32 handle, u8 value)> handle_set_volume, handle_set_pan, handle_set_span;
extern Routine<s32(s32 handle, u16 value)> handle_set_pitch_bend, handle_set_pitch_factor;

}
