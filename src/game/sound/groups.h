// A sound group: instruments, and the song that plays on them.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void(s32 group)> sound_group_load;  // the one before must be unloaded
extern Routine<void()> sound_group_unload;

constexpr s32 no_song = -1;
inline const Live<s32> sound_group_song{0x8011EAA0};
inline const Live<u8> sound_groups_disabled{0x80151960};

struct SoundGroup {
    GAP(0x00, 0x02)
    Small<u16> id;  // in the sound library
};
inline constexpr Global<SoundGroup[12]> music_groups{0x8011F070};
inline constexpr Global<SoundGroup[4]> base_sound_groups{0x8011F0A0};  // of the effects, which are always there

constexpr u32 samples_on_cartridge = 0x39B40;

void load_sound_files();  // from which all groups come
void push_group(const SoundGroup& group);

}
