// What stops while a race stands still, and goes on with it: its cars, their sounds, the rumble, the music.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> pause_race_feedback, resume_race_feedback;
extern Routine<void(s32 within_a_second)> start_race_music;
extern Routine<void()> race_fade_out_music, race_stop_all_sounds;

}
