// The players' ears in the world, by which sounds that have a place there are heard.
#pragma once

#include "game/library/vector.h"
#include "game/sound/pools.h"

namespace game {

struct PlayerListener {
    Ptr<PlayerListener> next, previous;
    Small<u8> is_free, is_active;
    GAP(0x0A, 0x0C)
    Vec3 position, velocity;
    Vec3 forward, up;  // of length 1
};
static_assert(sizeof(PlayerListener) == 60);

inline const SoundPool<PlayerListener> sound_listeners{0x8011025C, 0x80146170, 0x80146188};

constexpr s32 no_listener = -1;  // a handle is otherwise the listener's address

// These take the lock of the sound commands.
extern Routine<s32(const Vec3& position, const Vec3& velocity, const Vec3& forward, const Vec3& up)> alloc_sound_listener;
extern Routine<void(s32 handle)> release_sound_listener;

// For all players: when a race starts or goes on, and when it pauses or ends.
extern Routine<void()> restore_player_listeners, free_player_sound_slots;

inline constexpr Global<f32> race_effects_fade{0x801241AC};  // in seconds

}
