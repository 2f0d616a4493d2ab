// The ring of buffers that the console plays, and the thread that hands them over one after the other.
#pragma once

#include "guest/routine.h"

#include <optional>

namespace game {

extern Routine<void()> set_sound_hw_flag, sound_set_pause_flag;  // for a reset of the console: nothing more is handed over

}

namespace game::synth {

bool start_output(bool long_frames);  // unless it runs; false without room
void stop_output();
bool output_is_halted();

// A buffer holds one sound frame. Their numbers go on counting while they go round the ring.
u32 output_buffer_count();
Ptr<u32> output_buffer(u64 number);
u64 last_output_buffer();  // that was handed over

// This buffer and those behind it still hold what has been played, so they wait. With none, a silent ring goes round freely.
void hold_back_output(std::optional<u64> first_unmixed);

}
