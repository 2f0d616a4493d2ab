// What the game does before its first frame, and in each.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> game_init;
extern Routine<bool()> game_frame;  // returns whether it drew a picture

// The subjects of the game, as the loop calls them.
extern Routine<void()> init_race_globals, init_audio_settings;
extern Routine<void(Ptr<u8> settings)> init_default_setting_bytes;
extern Routine<void()> update_race_flow, race_frame, game_objects_update;

}
