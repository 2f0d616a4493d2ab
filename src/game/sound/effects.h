// How the game starts, changes and stops its sounds. A handle goes stale when its sound is over, and is then ignored.
#pragma once

#include "game/sound/commands.h"
#include "game/sound/numbers.h"

namespace game {

inline const Live<s8> race_sounds_enabled{0x8010FFC0};
inline constexpr Global<u8[]> sound_restart_flags{0x8011F5CC};  // by sound

// These take the lock. A start gives the handle, or no_sound when there is no room. Modes are sound_adds and its kin.
extern Routine<s32(s32 sound, u32 source, s32 mode, u8 priority)> start_sound, start_sound_if_enabled;
extern Routine<s32(s32 sound, u32 source, s32 mode, u8 priority, f32 volume, f32 pan, f32 span)> start_race_sound_locked;
extern Routine<void(s32 handle)> stop_sound, stop_sound_if_valid;
extern Routine<void(s32 handle, f32 value)> set_sound_volume_locked, set_sound_pitch_locked;
extern Routine<void(s32 handle, f32 value)> set_sound_second_param, set_sound_third_param;  // pan and span
extern Routine<bool(s32 handle)> sound_is_active, sound_handle_playing;                     // whether it sounds, or waits to

// For these the caller holds the lock.
extern Routine<void(s32 handle, f32 volume, f32 pan, f32 span, f32 pitch)> set_sound_params;  // each may be `unchanged`
extern Routine<void(Ptr<void> position)> position_noop;                                       // does nothing
Ptr<SoundVoice> start_voice(VoiceKind kind, s32 sound, u32 source, u8 priority, const SoundCommand::Start& start);

}
