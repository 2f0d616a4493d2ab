// The effects that can be started. Each group has a list, which lies where the game loaded it and is read at each start.
#pragma once

#include "game/sound/library/data/formats.h"
#include "guest/routine.h"

namespace game::synth {

extern Routine<u32(u16 effect)> lookup_sfx;  // the address of its EffectEntry, or 0

// 1 when the list is new, or gone. There is room for 128.
extern Routine<s32(u16 group_id, u16 count, u32 entries)> register_sfx_directory;
extern Routine<s32(u16 group_id)> unregister_sfx_directory, unregister_group_sfx;
extern Routine<s32(u16 group_id, u32 list)> register_group_sfx;  // an EffectList

void set_effect_group(u16 effect, u8 volume_group);

}
