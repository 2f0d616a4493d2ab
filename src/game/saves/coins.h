// The coins of the selected track that a player has found. Each is a bit in the profile.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<s32(s32 player, s32 bit)> profile_item_bit_test;  // also where none can be found
extern Routine<void(s32 player, s32 bit)> set_profile_course_bit;

enum class Coins : s32 { All, Gold, Silver };
extern Routine<s32(s32 player, Coins kind)> count_track_mask_bits;

extern Routine<s32(u32 mask, u8 lowest_bits)> count_set_bits;

}
