// Up to four sounds, of which each starts when the one before it has ended. Only the cartridge's code and mods start sequences.
#pragma once

#include "game/sound/pools.h"

namespace game {

struct SoundSequence {
    Ptr<SoundSequence> next, previous;
    s32 handle;  // made like those of sounds
    Small<u8> is_free, is_active;
    Small<u8> stop_request;
    GAP(0x0F, 0x10)
    f32 start_time;
    f32 window;  // in seconds; later the first sound is of no use
    Small<u8> next_index;
    GAP(0x19, 0x1C)
    s32 sound_ids[4];
    u32 source;
    s32 mode;
    Small<u8> priority;
    GAP(0x35, 0x38)
    s32 current;  // the handle of the sound started last
};
static_assert(sizeof(SoundSequence) == 60);

inline const SoundPool<SoundSequence> sound_sequences{0x80110270, 0x80149808, 0x80149860};
inline const Live<u32> sequence_generation{0x80110258};

void create_sequences();
extern Routine<void()> update_sound_sequences;  // with each tick of the sound thread; takes the lock
extern Routine<Ptr<SoundSequence>(s32 handle)> flag_sound_record_by_handle;  // asks it to stop; null when it is over

}
