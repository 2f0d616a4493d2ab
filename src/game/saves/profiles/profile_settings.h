// The settings that a profile keeps. Those of a race it keeps for each kind of track, of which the selected one counts.
#pragma once

#include "game/core/profiles.h"
#include "game/core/settings.h"

namespace game {

constexpr s32 loudest_volume = 10, farthest_screen_offset = 32, language_count = 6;

extern Routine<void(ProfileReference profile, Setting setting, s8 value)> store_save_setting;
extern Routine<s32(ProfileReference profile, Setting setting)> read_save_setting;  // 0 for one that it doesn't keep

void take_settings(ProfileReference profile);  // the general ones, for the whole game

// The first profile brings its general settings; all later ones are given those that hold.
extern Routine<void(ProfileReference profile)> sync_profile_settings;
inline const Live<u8> settings_are_chosen{0x80117428};

extern Routine<void(ProfileReference profile, Ptr<u8> controls)> store_profile_settings;  // with the rumble byte behind them
void reset_controls(ProfileReference profile);

extern Routine<void(ProfileReference profile)> init_profile_defaults;  // its block must be there

}
