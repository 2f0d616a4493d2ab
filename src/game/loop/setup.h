// What the game does before its first frame.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> game_init;
extern Routine<void()> init_race_globals, init_audio_settings;

}
