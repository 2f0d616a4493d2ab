// Sounds with a place in the world: in each frame their volume, pan and pitch follow from where the listeners are.
// The records belong to the caller. The game has positional sounds of its own and doesn't use these; mods may.
#pragma once

#include "game/sound/library/places/geometry.h"

namespace game {

struct SoundEmitter {
    enum : u32 {
        Grouped = 0x1,  // starts only if it is louder than the softest of its group
        Kept = 0x2,     // starts again when its sound is over
        StopsWhenSilent = 0x4,
        Doppler = 0x8,
        CallersFlags = 0xFFFF,

        Listed = 0x10000,
        WantsStart = 0x20000,
        WantsRemoval = 0x40000,
        Parked = 0x80000,  // until it can be heard again
        FadesIn = 0x100000,
    };

    Ptr<SoundEmitter> next, previous;
    u32 flags;
    Vec3 position, velocity;
    f32 range;
    f32 near_volume, far_volume;
    f32 curve;  // 0 falls evenly with the distance, 1 with its square
    s32 handle;
    u32 group_key;
    Small<u16> effect;
    Small<u16> louder_frames;
    f32 fade_gain;
};
static_assert(sizeof(SoundEmitter) == 0x44);

struct SoundListener {
    enum : u32 { Doppler = 0x1 };

    Ptr<SoundListener> next, previous;
    u32 flags;
    Vec3 position, velocity;
    Vec3 forward, right, down;
    synth::Transform view;
    f32 front_distance, rear_distance;  // from which on a sound is wholly in front, or behind
    f32 sound_speed;
    f32 gain;
};
static_assert(sizeof(SoundListener) == 0x88);

// Without a record the sound is placed once, and its handle is given. With one it starts in the next frame: they give -1.
extern Routine<s32(Ptr<SoundEmitter> emitter, const Vec3& position, const Vec3& velocity, f32 range, f32 curve, u32 flags,
                   u16 effect, u32 group_key, u8 near_volume, u8 far_volume)>
    sound3d_add_emitter, sound3d_add_emitter_keyed;
extern Routine<s32(Ptr<SoundEmitter> emitter, const Vec3& position, const Vec3& velocity, f32 range, f32 curve, u32 flags,
                   u16 effect, u8 near_volume, u8 far_volume)>
    sound3d_add_emitter_by_fx;
extern Routine<s32(const SoundEmitter& emitter)> sound3d_emitter_active, sound3d_emitter_handle;

// These give 1, or 0 while the library is off.
extern Routine<s32(SoundEmitter& emitter, const Vec3& position, const Vec3& velocity, u8 near_volume)> sound3d_update_emitter;
extern Routine<s32(Ptr<SoundEmitter> emitter)> sound3d_remove_emitter;
extern Routine<s32(Ptr<SoundListener> listener, const Vec3& position, const Vec3& velocity, const Vec3& forward, const Vec3& up,
                   f32 front_distance, f32 rear_distance, f32 sound_speed, u32 flags, u8 gain)>
    sound3d_add_listener;
extern Routine<s32(SoundListener& listener, const Vec3& position, const Vec3& velocity, const Vec3& forward, const Vec3& up,
                   u8 gain)>
    sound3d_update_listener;
extern Routine<s32(Ptr<SoundListener> listener)> sound3d_remove_listener;

extern Routine<void()> sound3d_remove_all;  // emitters

}

namespace game::synth {

struct EmitterRules {
    f32 look_ahead;    // seconds, to tell whether two draw nearer
    f32 clear_margin;  // by so much louder, an emitter starts at once,
    f32 least_margin;  // and by so much after a while
    f32 fade_step;
};
inline constexpr Global<EmitterRules> emitter_rules{0x8002D900};

extern Routine<void()> sound3d_init, sound3d_shutdown, sound3d_frame_update;  // the second does nothing

// What the listeners hear. Pan, height and span go from -1 to 1: from left to right, from below and from behind.
extern Routine<void(const SoundEmitter& emitter, f32& volume, f32& doppler, f32& pan, f32& height, f32& span)>
    sound3d_compute_params;
extern Routine<void(const SoundEmitter& emitter, f32 volume, f32 pan, f32 height, f32 span, f32 doppler)> sound3d_apply_params;

extern Routine<void(Ptr<SoundEmitter> emitter)> sound3d_unlink_emitter;
extern Routine<void(SoundListener& listener)> listener_build_view;  // from its position, forward and down

extern Routine<u32(u8 value)> clamp_to_127;
extern Routine<u32(u32 value)> clamp_to_16383;

}
