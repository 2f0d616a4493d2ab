// Watches the players' cars for tricks: turns in the air, long flights, and driving on two wheels.
#pragma once

#include "guest/routine.h"

namespace game {

inline constexpr Global<s32> scoring_is_over{0x80152738};  // after the race, once no trick has run for a while

extern Routine<void()> clear_player_race_states;
extern Routine<void()> update_trick_detection;  // once a frame

void forget_running_tricks(s32 player);

}
