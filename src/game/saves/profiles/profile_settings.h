// The settings that a profile keeps: those of the whole game, and those of a race for each kind of track, of which the selected
// one counts.
#pragma once

#include "game/core/profiles.h"
#include "game/core/settings.h"

namespace game {

constexpr s32 loudest_volume = 10, farthest_screen_offset = 32, language_count = 6;

extern Routine<void(ProfileReference profile, Setting setting, s8 value)> store_save_setting;
extern Routine<s32(ProfileReference profile, Setting setting)> read_save_setting;  // 0 for one that it doesn't keep

// For when a player changes one: it holds at once, and all who play keep it in their profiles. A volume fades to its value.
void change_setting(Setting which, s32 value, f32 fade_seconds = 0);

// For when the players have chosen their profiles. The first of them that is on a pak brings its settings; guests bring none.
void take_settings_of_players();

// Until then, and until one is changed, the settings are those of the first profile that is found.
inline const Live<u8> settings_are_chosen{0x80117428};
void take_settings(ProfileReference profile);

void give_settings(ProfileReference profile);                          // all that hold
extern Routine<void(ProfileReference profile)> sync_profile_settings;  // only those that no profile could keep

extern Routine<void(ProfileReference profile, Ptr<u8> controls)> store_profile_settings;  // with the rumble byte behind them
void reset_controls(ProfileReference profile);

extern Routine<void(ProfileReference profile)> init_profile_defaults;  // its block must be there

}
