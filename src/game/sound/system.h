// Start and end of the sound system, whose thread carries out what the game's other threads ask for.
#pragma once

#include "game/sound/effects.h"

namespace game {

// Of the library's voices, effects and music may each have so many. Started again with the same two, it goes on as it is.
extern Routine<void(u8 voices, u8 effect_limit, u8 music_limit, s32 listeners, s32 positions, f32 scale, f32 distance, s32 _7)>
    start_sound_system;
extern Routine<void()> stop_sound_system;

// Room for who listens in the world, and for sounds that have a place there.
extern Routine<void(s32 listeners, s32 positions, f32 scale, f32 distance, u8 _4)> sound_alloc_slot_pools;
extern Routine<void()> sound_free_slot_pools;

inline const Live<u32> sound_effect_limit{0x80146200};
inline constexpr Global<f32> slot_scale{0x80123F90};

}
