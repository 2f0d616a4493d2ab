// The samples that can be played. They stand in directories, which lie where the game loaded them and are read at each start.
#pragma once

#include "game/sound/library/data/formats.h"
#include "game/sound/library/data/tables.h"

namespace game::synth {

struct SampleInfo {
    Tuning tuning;
    u32 address, start, length, loop_start, loop_length;
    Small<SampleFormat> format;
};

extern Routine<s32(u16 id, SampleInfo& info)> lookup_sample;  // 0, or -1 when no directory has it

// The offsets of a directory count from its base. 1 when it is known now; there is room for eight.
extern Routine<s32(u32 directory, u32 base)> register_sample_directory;
extern Routine<s32(u32 directory)> unregister_sample_directory;  // 1 when it was known

// A directory stays while any of its samples is used.
extern Routine<s32(u16 id, u32 directory)> use_sample;  // always 1
extern Routine<s32(u16 id)> release_sample;             // 1 when a directory has it

// All of a list of ids, which ends with no_id. The samples lie in the memory or at this offset of the cartridge.
extern Routine<void(u32 ids, u32 samples, u32 directory)> register_group_samples;
extern Routine<void(u32 ids)> release_group_samples;

}
