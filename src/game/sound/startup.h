// Brings the sound library up with the game's sounds, and silences it again.
#pragma once

#include "game/sound/library/service_table.h"

namespace game {

// Without voices for music no song is loaded. A second start follows a shutdown.
extern Routine<void(u8 voices, s32 effect_limit, s32 music_limit)> sound_system_startup;
extern Routine<void()> sound_shutdown;  // the library goes on running

inline constexpr Global<SoundServices> sound_services{0x8011EAAC};

}
