// The screen before a race, on which each player chooses a car and sets it up. This is where each of them stands.
#pragma once

#include "game/core/extras.h"
#include "game/core/race_rules.h"
#include "game/frontend/screens.h"
#include "game/text/panels.h"
#include "game/vehicle/car.h"

namespace game::frontend::car_setup {

// clang-format off
enum Option : s32 {
    Car, Transmission, Tuning, Engine, Tyres, Chassis, Wings, FirstPaint, SecondPaint, ThirdPaint, Team, Rims, Horn,
    FrontWheels, RearWheels, Decal, FirstGhost, SecondGhost, ThirdGhost, option_count
};
// clang-format on

// By player.
inline constexpr Global<u8[4]> chosen_cars{0x803B9FD0}, car_positions{0x803B9FD4};  // the type, and its place in the list
inline constexpr Global<u8[4][car_types]> car_lists{0x803B9FD8};
inline constexpr Global<s16[4]> last_cars{0x803BA018};  // of a ghost too; -1 before the first
inline constexpr Global<s16[4]> car_counts{0x803BA020}, decals{0x803B28B0};
inline constexpr Global<Option[4][option_count]> option_lists{0x803BA060};  // those that are offered
inline constexpr Global<s32[4]> option_counts{0x803BA050}, cursors{0x803B28B8};
inline constexpr Global<u8[4]> is_ready{0x803BA028};
inline constexpr Global<Ptr<TextPanel>[4]> boxes{0x803B9FC0};  // by view

inline constexpr Global<u8> all_are_ready{0x803BA02C};
inline constexpr Global<s32> ready_frames{0x803BA030};  // since the last player has become ready
constexpr s32 frames_until_race = 10;

inline Option chosen_option(s32 player) { return option_lists[player][cursors[player]]; }

// Only then is there room for the car's figures and parts.
inline bool has_whole_screen() { return player_count == 1 && race_mode != RaceMode::Ghost; }

}
