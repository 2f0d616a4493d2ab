// How a player has set up each type of car.
#pragma once

#include "game/core/profiles.h"

namespace game {

extern Routine<s32(ProfileReference profile, u8 type, u8 choice)> get_profile_table_byte;
extern Routine<void(ProfileReference profile, u8 type, u8 choice, s8 value)> save_block_set_entry;
extern Routine<void(ProfileReference profile, s32 type)> write_default_record_entries;  // as the computer drives it

}
