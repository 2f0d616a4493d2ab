// A sound group: instruments, and the song that plays on them.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void(s32 group)> sound_group_load;  // the one before must be unloaded
extern Routine<void()> sound_group_unload;

inline constexpr Global<s32> sound_group_song{0x8011EAA0};  // -1 for none

}
