// The ring of buffers that the console plays, and the thread that hands them over one after the other.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> set_sound_hw_flag;  // for a reset of the console: nothing more is handed over

}

namespace game::synth {

bool start_output(bool long_frames);  // unless it runs; false without room
void stop_output();
bool output_is_halted();

// A buffer holds one sound frame.
u32 output_buffer_count();
Ptr<u32> output_buffer(u32 index);
u32 playing_output_buffer();  // the one before the last that was handed over

}
