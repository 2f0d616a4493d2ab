// What the extras switch on.
#pragma once

#include "game/core/race_rules.h"

namespace game {

inline const Live<u8> wheel_sizes_are_free{0x801407D0};
inline const Live<u8> car_height{0x801613AB};  // 0 for the usual

inline const Live<u8> first_model_option{0x8013FECC}, second_model_option{0x8013FECD};  // each needs one more model
inline const Live<u8> players_never_wreck{0x80142B00}, all_cars_blink{0x80140418}, brakes_fail{0x8013F2FC};

inline const Live<u8> tyre_option{0x80142DB0};
constexpr u8 all_terrain_tyres = 2;

// Ghosts drive as in the race that they come from, whatever is switched on today.
inline bool extras_change_driving() { return race_mode != RaceMode::Ghost; }

// Whom a box wrecks however lightly it hits.
enum WreckRule : u8 { WrecksByForce, WrecksEverybody, WrecksPlayers };
inline const Live<u8> box_wreck_rule{0x8017A634};

}
