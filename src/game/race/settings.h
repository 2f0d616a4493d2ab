// What the players have chosen: for the game, and for the race.
#pragma once

#include "game/core/paks.h"

namespace game {

constexpr u8 setting_count = 41;
constexpr u8 general_settings = 21;  // those that a profile keeps whatever is driven
inline constexpr Global<s8[setting_count]> settings{0x80146108};

// In tenths.
constexpr u8 music_volume = 12, effect_volume = 13;
constexpr u8 chosen_music = 14;  // from menu_music_off on the menus have none
constexpr s8 menu_music_off = 13;

extern Routine<s32(u8 setting)> default_setting_value;

// In the profile that a player has open.
extern Routine<void(ProfileReference profile, u8 setting, s8 value)> store_save_setting;

extern Routine<void()> setup_players;  // makes the settings the rules of the race

}
