// What the demonstration cartridge must know of the cars' sounds.
#pragma once

#include "guest/memory.h"

namespace game {

struct CarRecord;
void sound_lap(const CarRecord& car);  // that it has just done, to its player

// Numbers that the game's own code never starts. The first four are loops.
enum : s32 {
    engine_sound = 120,
    intake_sound,
    tyre_sound,
    ground_sound,
    knock_sound,
    lap_sound,
    last_lap_sound,
    finish_sound,
};

}
