// What each command of a macro does to its voice.
#pragma once

#include "game/sound/library/voices/voices.h"

namespace game::synth {

inline const Live<s16[16]> macro_global_vars{0x8004BE98};  // shared by all macros and the game

constexpr u32 no_time_limit = 0xFFFFFFFF;

enum class Flow { GoesOn, Pauses };
Flow execute_step(Voice& voice, command::StoredStep step);

}
