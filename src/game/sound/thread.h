// The sound thread. It carries out commands, and has a tick with each retrace.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void(u32)> sound_thread;

constexpr s32 no_group = -1;
inline const Live<s32> requested_sound_group{0x80110240};
inline constexpr Global<f32> music_volume_scale{0x80123A6C};

}
