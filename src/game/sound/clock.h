// The time of sounds, which goes on while a race stands still.
#pragma once

#include "guest/routine.h"

namespace game {

inline const Live<f32> sound_clock{0x80152748};  // in seconds; it starts again after 4 hours

void advance_sound_clock();  // by a tick
f32 sound_seconds_since(f32 start);
extern Routine<bool(f32 start, f32 duration)> time_elapsed_wrapped;

}
