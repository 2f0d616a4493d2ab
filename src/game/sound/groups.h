// A sound group: instruments, and the song that plays on them.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void(s32 group)> sound_group_load;  // the one before must be unloaded
extern Routine<void()> sound_group_unload;

inline constexpr Global<s32> sound_group_song{0x8011EAA0};  // -1 for none

// The sound library.
extern Routine<void(Ptr<void> project, u16 group, Ptr<void> samples, Ptr<void> directory, Ptr<void> pool)> push_sound_group;
extern Routine<void()> pop_sound_group;
extern Routine<s32(u16 group, u16 song, Ptr<void> data, Ptr<void> parameters)> start_group_song;
extern Routine<void(s32 song)> song_stop;

}
