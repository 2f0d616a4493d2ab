// How each player stands in the race.
#pragma once

#include "game/core/controllers.h"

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

extern Routine<s32(s32 car)> car_is_in_play;

}
