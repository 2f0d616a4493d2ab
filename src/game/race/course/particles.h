// Dust and smoke. Only the cartridge's code makes them; a new scene gives it room and images.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<void()> init_race_sprite_pool;

}
