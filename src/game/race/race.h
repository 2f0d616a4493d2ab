// The race: its rules, and how each player stands in it.
#pragma once

#include "game/core/controllers.h"
#include "game/core/states.h"

namespace game {

enum class RaceState : s8 { Respawns = -1, Races, Retires, OutOfRace };

// What the screen and the rules need of a car. It has the car's index.
struct PlayerRecord {
    GAP(0x000, 0x0EE)
    Small<u8> race_position;  // 0 leads
    Small<s8> finished;
    GAP(0x0F0, 0x0F8)
    Small<s16> speed;  // as the speedometer counts, in quarters
    GAP(0x0FA, 0x359)
    Small<RaceState> race_state;
    Small<u8> sheltered;  // from the wind
    GAP(0x35B, 0x380)
    Ptr<PlayerInputRecord> input;  // null for computer cars
    GAP(0x384, 0x3B8)
};
static_assert(sizeof(PlayerRecord) == 0x3B8);

inline constexpr Global<PlayerRecord[6]> players{0x80152818};
inline constexpr Global<s16> car_count{0x801543CA};
inline constexpr Global<s16> view_count{0x80151AD0};

constexpr s32 single_race = 0, practice_race = 1, ghost_race = 2, series_race = 3, trick_race = 4, battle_race = 6;
inline constexpr Global<s32> race_mode{0x8014A110};
inline constexpr Global<s16> race_laps{0x80152734};
inline constexpr Global<f32> race_clock{0x801543CC};

inline constexpr Global<s32> open_menu_number{0x801170FC};  // over the race, which stands still; 0 for none

extern Routine<s32(s32 car)> car_is_in_play;

}
