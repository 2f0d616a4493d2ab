// Runs the macro of a voice.
#pragma once

#include "game/sound/library/voices/voices.h"

namespace game::synth {

// For one tick of this length: the macro begins, waits, or takes steps until it has to wait.
void run_sound_macro(Voice& voice, s32 time);

}
