// There are more sounds than slots. With each tick the loudest, newest and most important ones get them.
#pragma once

#include "guest/routine.h"

namespace game {

void create_ranking();  // for as many as there are voices
void free_ranking();
void hand_out_slots();  // takes the lock of the sound commands

// For sounds that are started again: how long one has its slot before silence loses it, and how loud it must be to get one.
inline constexpr Global<f32> silent_sound_seconds{0x80123A64}, least_heard_volume{0x80123A68};

}
