// What the players have chosen: for the game, and for the race.
#pragma once

#include "guest/routine.h"

namespace game {

// clang-format off
enum class Setting : u8 {
    // A profile keeps these whatever is driven.
    Map, Radar, Clock, TimeLeft, Gauge, Speed, Odometer, Standing, Gear, Kilometres, CarMarkers, ViewIcons,
    MusicVolume, EffectVolume,  // in tenths
    Music, SoundOutput, Language, LanguageChosen, WrongWay, ScreenX, ScreenY,

    Laps, ComputerCars, DriverLevel, CatchUp, FastestGhosts, Damage, Backwards,
    Direction,  // 0 forwards, 1 in a mirrored world, 2 with the steering mirrored too
    Fog, Wind, FinalWrecks,
    TrickGoal, TrickVariant, TrickScore, TrickMinutes, TrickWrecks,
    BattleGoal, BattlePoints, BattleMinutes, OwnFaults,
};
// clang-format on
constexpr u8 general_settings = u8(Setting::Laps), setting_count = u8(Setting::OwnFaults) + 1;
constexpr s8 menu_music_off = 13;  // from this music on the menus have none

inline const Live<s8[setting_count]> settings{0x80146108};
inline Small<s8>& setting(Setting which) { return settings[u8(which)]; }
extern Routine<s32(Setting setting)> default_setting_value;

// What the race screen shows. setup_players copies them from the settings.
inline const Live<u8> map_shown{0x80156BDC}, radar_shown{0x80156CE8}, clock_shown{0x8015723C};
inline const Live<u8> time_left_shown{0x8015B24C}, gauge_shown{0x8015B25C}, speed_shown{0x8015F72C};
inline const Live<u8> odometer_shown{0x8015F734}, standing_shown{0x8016137C}, gear_shown{0x80161394};
inline const Live<u8> speed_in_kilometres{0x801613AA}, car_markers_shown{0x801613A8};
inline const Live<u8> view_icons_shown{0x801613A9}, wrong_way_shown{0x801613A0};

}
