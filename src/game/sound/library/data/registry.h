// Groups bring the sound data that can be played. They are pushed, and their objects are found by id until they are popped.
// The data must stay where it is for that long.
#pragma once

#include "guest/routine.h"

#include <optional>

namespace game {

// Both give 1 when they did it. The samples lie in the memory or at this offset of the cartridge.
extern Routine<s32(Ptr<void> groups, u16 group_id, u32 samples, Ptr<void> sample_directory, Ptr<void> objects)>
    push_sound_group;
extern Routine<s32()> pop_sound_group;  // the one pushed last

}

namespace game::synth {

// The addresses of what a group knows about a song.
struct Orchestra {
    u32 programs, drums;
    u32 setup;  // 0 leaves the channels as they begin
};
std::optional<Orchestra> find_orchestra(u16 group_id, u16 song_id);

}
