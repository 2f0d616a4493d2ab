// What a car can carry into a battle.
#pragma once

#include "guest/memory.h"

namespace game::weapon {

enum : s8 {
    cannon,
    machine_gun,
    grenade,
    mine,
    missile,  // which seeks its target
    ram,      // which is never fired, and wards off what comes from ahead
    rocket,
    shock_wave,
    pistol,  // what everybody has who has nothing else; it has no model
    count,
};

constexpr s8 never_runs_out = -1;  // in place of ammunition

}
