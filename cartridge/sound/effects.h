// The sound effects of the demonstration, by the numbers under which the game starts them.
#pragma once

#include "cartridge/sound/bank.h"

namespace cartridge::sound {

constexpr u16 sound_count = 228;

// For tables of the cartridge to name.
enum : u16 { pickup_sound = 30, shot_sound, cannon_sound, gun_sound, throw_sound, launch_sound, wave_sound };

using Effects = std::map<u16, Effect>;
Effects add_effects_to(Bank& bank);

}
