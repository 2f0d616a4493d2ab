// Starts a note or an effect: on one voice, through a keymap, or in layers.
#pragma once

#include "game/sound/library/voices/voices.h"

namespace game::synth {

// These give the handle of the sound, or -1.
extern Routine<s32(u32 program, u8 key, u8 volume, u8 pan, u8 channel, u8 slot, u16 step, u8 track, u8 group,
                   s16 priority_offset)>
    start_note_voices;
extern Routine<s32(u16 effect, u8 volume, u8 pan)> start_sound_effect;
extern Routine<s32(u32 program, u16 sound_id, u8 key, u8 volume, u8 pan, u8 channel, u8 slot, u16 step, u8 track, u8 group)>
    start_layer;

// What sounds on a channel glides to a new key: always, or only if the channel does. They give the handle that it has then.
extern Routine<s32(u8 key, u8 channel, u8 slot)> legato_retrigger, legato_note_on;

constexpr u8 clamp_key(s32 key) { return u8(std::clamp<s32>(key, 0, highest_key)); }
constexpr u8 clamp_priority(s32 priority) { return u8(std::clamp(priority, 0, 255)); }

// Keys with 16 bits of fraction.
inline u32 pitch_of(const Voice& voice) { return u32((voice.key << 16) + (voice.cents << 16) / 100); }

}
