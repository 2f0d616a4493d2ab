// What a profile remembers of its driver's last race, for each mode. These take the mode that it has chosen last.
#pragma once

#include "game/core/profiles.h"

namespace game {

extern Routine<s32(ProfileReference profile)> select_record_by_class;  // the transmission

extern Routine<s32(ProfileReference profile)> get_profile_mode_choice;

// The camera.
extern Routine<s32(ProfileReference profile)> get_class_byte3;
extern Routine<void(ProfileReference profile, u8 camera)> set_class_byte3;

}
