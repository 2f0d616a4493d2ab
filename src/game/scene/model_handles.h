// The models that the game knows by number. Their names are looked up once for each scene.
#pragma once

#include "guest/routine.h"

namespace game {

namespace model {

enum : s16 {
    cars = 0,  // body, bonnet and skin for each of the cars' places
    wheel = 156,
    wreck = 157,
    flash = 163,
    burst = 164,  // and its further steps
    sparks = 194,
    moving_parts = 213,  // the three of one type of car
    weapons = 216,
    wings = 224,  // left, right, and what each carries; by flight class
    items = 236,
    count = 387,
};

}

inline constexpr Global<s16[model::count]> model_handles{0x801427C0};

}
