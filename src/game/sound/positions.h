// Sounds that have a place in the world. Their volume and direction follow from where the listeners are.
#pragma once

#include "game/library/vector.h"
#include "game/sound/effects.h"
#include "game/sound/pools.h"

namespace game {

struct Sound3DEntry {
    Ptr<Sound3DEntry> next, previous;
    Small<u8> is_free, is_active;
    GAP(0x0A, 0x0C)
    Vec3 position;
    f32 falloff_distance;     // where it has its far gain; 0 when distance doesn't count
    f32 near_gain, far_gain;  // beyond that distance it goes on falling
    f32 pitch;
    s32 handle;
};
static_assert(sizeof(Sound3DEntry) == 44);

inline const SoundPool<Sound3DEntry> sound_positions{0x80110260, 0x801461B0, 0x801461E8};

inline Ptr<Sound3DEntry> position_of(const SoundVoice& voice)
{
    return voice.kind == VoiceKind::Positional ? voice.attached_record.as<Sound3DEntry>() : nullptr;
}

// These take the lock of the sound commands, and read neither a velocity nor the fourth value.
// They give the handle, or no_sound: the second also for no sound, and while the sounds of races are off.
extern Routine<s32(const Vec3& position, const Vec3& velocity, f32 falloff_distance, f32 _3, f32 near_gain, f32 far_gain,
                   s32 sound, u32 source, s32 mode, u8 priority)>
    sound3d_start_at_position, sound3d_start_if_enabled;
extern Routine<void(s32 handle, const Vec3& position, const Vec3& velocity, f32 near_gain, f32 pitch)> update_sound_locked;

// As races start most of them.
constexpr f32 usual_falloff = 400;
constexpr u8 distant_priority = 128;

extern Routine<void()> update_positional_sounds;  // with each tick of the sound thread

}
