// The library's beat. At each retrace it makes a sound frame for every buffer that has been played, fetches their samples
// and gives them to the mixer. Every few sound frames are a tick of songs and voices.
#pragma once

#include "game/sound/library/service_table.h"

namespace game::synth {

extern Routine<void()> synth_frame;
inline const Live<Ptr<void()>> pre_frame_hook{0x80038024};

void start_frames(Blocks& memory, u32 longest_list);  // in sound frames
u64 sound_frames_made();

void wait_for_mixer();

}
