// Tells the mixer about one sound frame: which voices sound, and where their samples lie.
#pragma once

#include "game/sound/library/service_table.h"
#include "guest/audio_task.h"

namespace game::synth {

void start_sound_frames(Blocks& memory, u32 sample_blocks, u32 codebooks);

void begin_sound_frames();  // of one list
void write_sound_frame(orvane::SoundFrame& frame, Ptr<u32> output);

}
