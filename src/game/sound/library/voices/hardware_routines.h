// How the library itself works on its hardware voices: by their numbers, so that mods can call, hook and replace each step.
#pragma once

#include "game/sound/library/data/samples.h"

namespace game::synth {

extern Routine<s32(u32 voice)> hw_voice_is_active;
extern Routine<s32(u32 voice)> hw_voice_get_position;  // up to where the mixer is done with the sample

// It is silent until it is triggered. The envelope is four numbers, like an EnvelopeTable. Flags said where a sample lies,
// which its address tells.
extern Routine<void(u16 voice, u16 flags)> hw_voice_reset;
extern Routine<void(u32 voice, const SampleInfo& info, u8 resets_envelope)> hw_voice_setup_sample;
extern Routine<void(u32 voice, Ptr<u16> envelope)> hw_voice_set_envelope;
extern Routine<void(u32 voice, u16 pitch)> hw_voice_set_pitch;
extern Routine<void(u32 voice, Level volume, Level pan, Level span, Level send)> hw_voice_set_levels;
extern Routine<void(u32 voice)> hw_voice_trigger;
extern Routine<void(u16 voice)> hw_voice_key_on;

extern Routine<void(u32 voice)> hw_voice_release_gate;             // it dies away as its envelope says,
extern Routine<void(u32 voice, u8 begins)> hw_voice_release_fast;  // or soon: from now on, or once it is released
extern Routine<void(u32 voice)> hw_voice_release;                  // soon, from now on
extern Routine<void(u32 voice)> hw_voice_stop;                     // at once,
extern Routine<void(u32 voice)> hw_voice_clear_active;             // which clicks here

}
