// What a profile remembers of its driver's last race, for each mode. Those that are given no mode take the one chosen last.
#pragma once

#include "game/core/profiles.h"
#include "game/core/race_rules.h"

namespace game {

// The mode. A pak can hold any number there.
extern Routine<s32(ProfileReference profile)> get_profile_class;
extern Routine<void(ProfileReference profile, u8 mode)> set_profile_class;

// The track, with which its mode is chosen too. A series has none.
extern Routine<s32(ProfileReference profile, u8 mode)> get_class_byte0;
extern Routine<void(ProfileReference profile, u8 mode, u8 track)> store_record_field;

// The car.
extern Routine<s32(ProfileReference profile)> get_class_byte1;
extern Routine<void(ProfileReference profile, u8 type)> set_class_byte1;

// The transmission.
extern Routine<s32(ProfileReference profile)> select_record_by_class;
extern Routine<void(ProfileReference profile, u8 transmission)> set_class_byte2;

// The camera.
extern Routine<s32(ProfileReference profile)> get_class_byte3;
extern Routine<void(ProfileReference profile, u8 camera)> set_class_byte3;

}
